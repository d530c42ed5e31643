import { readFile } from "node:fs/promises";
import { extname } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getIcoNativeImage } from "./ico.ts";
import { parseIcns } from "./parseIcns.ts";
import { isPng } from "./png.ts";

const types: Readonly<Record<string, string>> = {
  ".icns": "image/icns",
  ".ico": "image/x-icon",
  ".png": "image/png",
};

/** Kinds of images in ICNS files that are PNG files, the largest first. */
const pngTypes = ["ic10", "ic14", "ic09", "ic13", "ic08", "ic12", "ic07", "ic11"];

/** The image of an icon file, as a PNG file; `undefined` when it has none that can be shown. */
export async function getNativeImage(iconFilePath: string, iconType?: string): Promise<Buffer | undefined> {
  const extension = extname(iconFilePath).toLowerCase();
  const type = iconType ?? types[extension];
  if (!type) {
    Logger.logWarning(LogCategory.Common, `Unsupported icon file extension: ${extension}`);
    return undefined;
  }
  const icon = await readFile(iconFilePath);
  if (type === "image/x-icon") return getIcoNativeImage(icon);
  if (type === "image/icns") {
    const images = parseIcns(icon, pngTypes).filter(({ buffer }) => isPng(buffer));
    images.sort((a, b) => pngTypes.indexOf(a.osType) - pngTypes.indexOf(b.osType));
    return images[0]?.buffer;
  }
  return type === "image/png" && isPng(icon) ? icon : undefined;
}
