import { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";

const parameterPattern = /;\s*([^=;\s]+)\s*=\s*(?:"([^"]*)"|([^;\s]+))/g;
const carriageReturn = 13;
const headersEnd = new TextEncoder().encode("\r\n\r\n");

/** Reads a complete multipart body. */
export class RpcMultipartParser {
  private readonly delimiter: Uint8Array;
  private readonly body: Uint8Array;

  constructor(contentType: string, body: Uint8Array) {
    if (!/^\s*multipart\/[^;\s]+/i.test(contentType)) throw new Error("unsupported content-type");
    const boundary = [...contentType.matchAll(parameterPattern)].find(([, name]) => name.toLowerCase() === "boundary");
    if (!boundary) throw new Error("content-type missing boundary");
    this.delimiter = new TextEncoder().encode(`\r\n--${boundary[2] ?? boundary[3]}`);
    this.body = body;
  }

  /** The part "objects" is the text; all others are bytes, in the order in which they stand. */
  parse(): RpcSerializedValue {
    const value = RpcSerializedValue.create();
    const { body, delimiter } = this;
    // The first delimiter may stand at the very start, without its line break.
    const opensBody = startsWith(body, delimiter.subarray(2), 0);
    let position = opensBody ? delimiter.length - 2 : this.find(delimiter, 0) + delimiter.length;
    while (!this.isLast(position)) {
      const start = this.find(headersEnd, position);
      const end = this.find(delimiter, start + 2);
      const headers = new TextDecoder().decode(body.subarray(position, start));
      const content = body.slice(Math.min(start + headersEnd.length, end), end);
      if (readPartName(headers) === "objects") value.objects = new TextDecoder().decode(content);
      else value.data.push(content);
      position = end + delimiter.length;
    }
    return value;
  }

  /** Two hyphens follow the last delimiter. */
  private isLast(position: number): boolean {
    return this.body[position] === 45 && this.body[position + 1] === 45;
  }

  /** Both texts that are looked for begin with a line break. */
  private find(text: Uint8Array, from: number): number {
    let index = this.body.indexOf(carriageReturn, from);
    while (index >= 0 && !startsWith(this.body, text, index)) index = this.body.indexOf(carriageReturn, index + 1);
    if (index < 0) throw new Error("the multipart body ends early");
    return index;
  }
}

function readPartName(headers: string): string | undefined {
  const disposition = headers.split("\r\n").find((line) => /^content-disposition\s*:/i.test(line));
  return disposition && /\bname="([^"]*)"/i.exec(disposition)?.[1];
}

function startsWith(body: Uint8Array, text: Uint8Array, at: number): boolean {
  for (let i = 0; i < text.length; i++) if (body[at + i] !== text[i]) return false;
  return true;
}
