import { ColorDef } from "#common/symbology/ColorDef.ts";

const defaultColor = ColorDef.fromString("#00AEEF");

/** A map pin, for points whose server has no picture of them. */
export const DefaultMarkerIcon = {
  getSvgContent(color: ColorDef = defaultColor): string {
    return (
      '<svg xmlns="http://www.w3.org/2000/svg" version="1.1" viewBox="0 0 365 560" width="365" height="560">' +
      `<path fill="${color.toHexString()}" fill-rule="evenodd" d="M182.9 552C172 470 7.5 300 7.5 183.4 ` +
      "A175.4 175.4 0 0 1 358.3 183.4 C358.3 300 194 470 182.9 552 Z M182.9 126.4 a60.8 60.8 0 1 0 .01 0 Z" +
      '"/></svg>'
    );
  },

  /** As the props of a picture symbol have it. */
  getContent(color?: ColorDef): { readonly contentType: string; readonly imageData: string } {
    return { contentType: "image/svg+xml", imageData: btoa(DefaultMarkerIcon.getSvgContent(color)) };
  },
};
