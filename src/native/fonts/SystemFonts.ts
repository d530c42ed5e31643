import { type Dirent, readdirSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { env, platform } from "node:process";
import { Logger } from "#core/logging/Logger.ts";
import { TrueTypeFont } from "./TrueTypeFont.ts";

/** Files with Chinese, Japanese or Korean letters, by the beginnings of their names. The best come first. */
const regularNames = [
  "NotoSansCJK-Regular",
  "SourceHanSans-Regular",
  "Arial Unicode",
  "YuGothM",
  "msyh.",
  "malgun.",
  "wqy-microhei",
  "wqy-zenhei",
  "DroidSansFallback",
  "NanumGothic.",
];
const boldNames = ["NotoSansCJK-Bold", "SourceHanSans-Bold", "YuGothB", "msyhbd.", "malgunbd.", "NanumGothicBold."];

/** How files for all of East Asia name the forms of letters that are usual in a country. Others get the first ones. */
const regionalForms: Readonly<Record<string, string | undefined>> = {
  KR: "KR",
  CN: "SC",
  SG: "SC",
  TW: "TC",
  HK: "HK",
};

/** The fonts of this computer that have letters which those of the product lack. Each is read when a text first needs it. */
export class SystemFonts {
  private readonly folders: readonly string[];
  private files: readonly Dirent[] | undefined;
  private readonly faces = new Map<string, TrueTypeFont | undefined>();

  constructor(folders = getFolders()) {
    this.folders = folders;
  }

  /** Regular ones stand in for bold ones that are missing. */
  *getFaces(isBold = false): Generator<TrueTypeFont> {
    this.files ??= listFiles(this.folders);
    const names = isBold ? [...boldNames, ...regularNames] : regularNames;
    const found = names.flatMap((start) => this.files?.filter(({ name }) => name.startsWith(start)) ?? []);
    for (const { parentPath, name } of found) {
      const path = join(parentPath, name);
      if (!this.faces.has(path)) this.faces.set(path, readFace(path));
      const face = this.faces.get(path);
      if (face) yield face;
    }
  }
}

function getFolders(): readonly string[] {
  const home = homedir();
  if (platform === "win32")
    return [join(env.WINDIR ?? "C:\\Windows", "Fonts"), join(home, "AppData/Local/Microsoft/Windows/Fonts")];
  if (platform === "darwin") return ["/System/Library/Fonts", "/Library/Fonts", join(home, "Library/Fonts")];
  return [join(env.XDG_DATA_HOME || join(home, ".local/share"), "fonts"), "/usr/local/share/fonts", "/usr/share/fonts"];
}

function listFiles(folders: readonly string[]): readonly Dirent[] {
  return folders.flatMap((folder) => {
    try {
      return readdirSync(folder, { recursive: true, withFileTypes: true });
    } catch {
      return []; // Few computers have all of these folders.
    }
  });
}

function readFace(path: string): TrueTypeFont | undefined {
  try {
    const found = TrueTypeFont.readCollection(readFileSync(path));
    const { region = "" } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale).maximize();
    const form = regionalForms[region];
    return found.find(({ familyName }) => form && familyName.endsWith(` ${form}`)) ?? found[0];
  } catch (error) {
    Logger.logInfo("VarnixNative.Fonts", `The font ${path} can't be used: ${String(error)}`);
    return undefined;
  }
}
