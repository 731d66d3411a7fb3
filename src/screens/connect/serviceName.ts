/** What a service is called that the user typed in. A pairing link has secrets behind its "#". */
export const hostAndPort = (address: string) => address.replace(/^[a-z+]+:\/\//i, '').split(/[/?#]/)[0]!;
