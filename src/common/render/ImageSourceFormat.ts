/** How an encoded picture is stored. */
export const ImageSourceFormat = { Jpeg: 0, Png: 1, Svg: 2 } as const;
export type ImageSourceFormat = (typeof ImageSourceFormat)[keyof typeof ImageSourceFormat];
