import type { Bytes } from "#common/ipc/binaryJson.ts";
import type { RpcSerializedValue } from "#common/rpc/RpcMarshaling.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { HttpServerRequest } from "./HttpServer.ts";

/** A multipart body on its way, and the headers that belong to it: its content type names the boundary. */
export interface RpcMultipartStream extends AsyncIterable<Uint8Array> {
  readonly headers: Readonly<Record<string, string>>;
}

/** What depends on the process. One that serves RPC over HTTP binds all three; see `createRpcHttpHandler`. */
export interface RpcMultipartPlatform {
  createStream(value: RpcSerializedValue): RpcMultipartStream;
  parseRequest(request: HttpServerRequest): Promise<RpcSerializedValue>;
  appendToForm(i: number, form: FormData, value: RpcSerializedValue): void;
}

/** Values with bytes and JSON as multipart bodies: a part "objects", then "data-0", "data-1" and so on. */
export const RpcMultipart = {
  platform: {
    createStream: () => notBound(),
    parseRequest: () => notBound(),
    appendToForm: (i, form, { data }) => form.append(`data-${i}`, toBlob(data[i]), `data-${i}`),
  } as RpcMultipartPlatform,

  createForm(value: RpcSerializedValue): FormData {
    const form = new FormData();
    RpcMultipart.writeValueToForm(form, value);
    return form;
  },

  writeValueToForm(form: FormData, value: RpcSerializedValue): void {
    form.append("objects", value.objects);
    for (let i = 0; i < value.data.length; i++) RpcMultipart.platform.appendToForm(i, form, value);
  },

  createStream(value: RpcSerializedValue): RpcMultipartStream {
    return RpcMultipart.platform.createStream(value);
  },

  parseRequest(request: HttpServerRequest): Promise<RpcSerializedValue> {
    return RpcMultipart.platform.parseRequest(request);
  },
};

function toBlob(bytes: Bytes): Blob {
  return new Blob([bytes], { type: "application/octet-stream" });
}

function notBound(): never {
  throw new VarnixError(CorvaneStatus.ERROR, "Not bound.");
}
