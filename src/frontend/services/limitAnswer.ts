/** An answer has more bytes than what asked for it can use. */
export class AnswerTooLargeError extends Error {
  constructor(url: string, maxBytes: number) {
    // The query may hold a signature.
    super(`The answer of ${url.replace(/\?.*$/, "")} is larger than ${Math.round(maxBytes / 2 ** 20)} MB`);
    this.name = "AnswerTooLargeError";
  }
}

/**
 * Returns an answer whose body fails with an `AnswerTooLargeError` after this many bytes. They count as the page reads them:
 * some kilobytes on the line can unpack to gigabytes.
 */
export function limitAnswer(response: Response, url: string, maxBytes: number): Response {
  const { body, status, statusText, headers } = response;
  if (!body) return response;
  let size = 0;
  const limit = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(chunk, controller) {
      size += chunk.length;
      if (size > maxBytes) throw new AnswerTooLargeError(url, maxBytes);
      controller.enqueue(chunk);
    },
  });
  const limited = new Response(body.pipeThrough(limit), { status, statusText, headers });
  return Object.defineProperty(limited, "url", { value: response.url });
}
