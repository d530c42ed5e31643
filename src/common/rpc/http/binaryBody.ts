import type { Bytes } from "#common/ipc/binaryJson.ts";
import type { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";

// A body of bytes: the JSON text in UTF-8, then each part, all of them after their length as a little-endian 32-bit
// number.

export function writeBinaryBody({ objects, data }: RpcSerializedValue): Bytes {
  const sections = [new TextEncoder().encode(objects), ...data];
  const body = new Uint8Array(sections.reduce((size, section) => size + 4 + section.length, 0));
  const view = new DataView(body.buffer);
  let position = 0;
  for (const section of sections) {
    view.setUint32(position, section.length, true);
    body.set(section, position + 4);
    position += 4 + section.length;
  }
  return body;
}

/** The parts are copies, each with a buffer of its own. */
export function readBinaryBody(body: Uint8Array): RpcSerializedValue {
  const view = new DataView(body.buffer, body.byteOffset, body.length);
  const sections: Bytes[] = [];
  for (let position = 0; position < body.length; ) {
    const start = position + 4;
    const end = start <= body.length ? start + view.getUint32(position, true) : start;
    if (end > body.length) throw new RangeError(`A body of ${body.length} bytes ends early: ${end} are needed`);
    sections.push(new Uint8Array(body.subarray(start, end)));
    position = end;
  }
  const [text, ...data] = sections;
  return { objects: new TextDecoder().decode(text), data };
}
