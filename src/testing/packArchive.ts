/*
 * Zips contents held in memory into a file, and makes the two JSON files that describe an app, to
 * which callers can add their own.
 */
import { createWriteStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { ZipFile } from "yazl";

/** Writes an archive with these files. */
export async function packArchive(path: string, files: Readonly<Record<string, string | Buffer>>): Promise<string> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  // Without this the output stream would never end, and the pipeline below would wait forever.
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(path));
  return path;
}

/** The files that make an archive that of an app. */
export function describeApp(appId: string, version: string, manifest: object = {}): Record<string, string> {
  // `manifest` is spread last, so its own `version` or `type` wins.
  return {
    "app.config.json": JSON.stringify({
      appId,
      displayNameEnglish: appId,
      connectivity: { offlineModeSupported: true },
    }),
    "package.json": JSON.stringify({ version, type: "module", ...manifest }),
  };
}
