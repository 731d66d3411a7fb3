/** As people of this country write it. */
export function count(number: number): string;
export function count(number: number | undefined): string | undefined;
export function count(number: number | undefined): string | undefined {
  return number?.toLocaleString();
}
