/** The forms of an HTTP body. */
export const RpcContentType = { Unknown: 0, Text: 1, Binary: 2, Multipart: 3, Stream: 4 } as const;
export type RpcContentType = (typeof RpcContentType)[keyof typeof RpcContentType];
