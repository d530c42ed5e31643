export { TextureTransparency } from "#common/symbology/TextureTransparency.ts";
