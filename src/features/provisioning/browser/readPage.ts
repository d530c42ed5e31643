import { CorvaneRequestError, extractCorvaneErrorBody } from "#clients/request/CorvaneRequestError.ts";

/** Returns the body of an answer. One that tells of a failure throws what it says. */
export async function readPage<Body>(response: Response): Promise<Body> {
  if (response.ok) return (await response.json()) as Body;
  const text = await response.text();
  const errorBody = extractCorvaneErrorBody(tryParse(text));
  const message = errorBody?.message ?? (text || `The service answered ${response.status}`);
  throw new CorvaneRequestError({ message, response, errorBody });
}

function tryParse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
