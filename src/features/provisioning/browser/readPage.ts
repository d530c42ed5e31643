import { readRefusal } from "#clients/request/requestJson.ts";

/** Returns the body of an answer. One that tells of a failure throws what it says. */
export async function readPage<Body>(response: Response): Promise<Body> {
  if (response.ok) return (await response.json()) as Body;
  throw await readRefusal(response);
}
