declare module "@here/quantized-mesh-decoder" {
  interface QuantizedMesh {
    readonly header: { readonly minHeight: number; readonly maxHeight: number };
    /** All columns, then all rows, then all heights. */
    readonly vertexData: Uint16Array;
    readonly triangleIndices: Uint16Array;
    readonly extensions: { readonly vertexNormals?: Uint8Array };
  }
  export default function decode(bytes: ArrayBuffer): QuantizedMesh;
}
