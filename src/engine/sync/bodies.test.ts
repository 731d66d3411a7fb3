import { expect, test } from 'vitest';
import { readBody, releaseBody } from './bodies';

const read = (response: Response) => readBody(response, 10_000_000, () => {});

test('an answer without a body leaves no empty memory to the next one', async () => {
  releaseBody(await read(new Response(null, { status: 204 })));
  expect(new TextDecoder().decode(await read(new Response('blocks')))).toBe('blocks');
});
