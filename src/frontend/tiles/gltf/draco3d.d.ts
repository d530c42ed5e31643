/**
 * Types the Draco decoder's factory; its `never` result fits any type.
 */
declare module "draco3d/draco_decoder_nodejs.js" {
  const createDecoderModule: (options: { readonly wasmBinary: ArrayBuffer }) => Promise<never>;
  export default createDecoderModule;
}
