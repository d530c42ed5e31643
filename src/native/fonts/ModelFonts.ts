import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { FontType, toFontType } from "#common/text/FontMap.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { SystemFonts } from "./SystemFonts.ts";
import { TrueTypeFont } from "./TrueTypeFont.ts";

/** One face of an embedded font file, as the model describes it. */
export interface FontFaceProps {
  readonly type: FontType;
  readonly familyName: string;
  readonly isBold?: boolean;
  readonly isItalic?: boolean;
}

/** What embedded font files are stored as. */
export const embeddedFaceKey = { namespace: "qvf_Font", name: "EmbeddedFaceData" } as const;

/** What texts are drawn with. */
export type TextFonts = Pick<ModelFonts, "getFace">;

/**
 * The fonts that the texts of a model are drawn with: its own embedded ones, and Noto Sans for all others. What both lack
 * comes from the fonts of this computer.
 */
export class ModelFonts {
  private readonly connection: SqliteConnection | undefined;
  private readonly faces = new Map<string, TrueTypeFont>();

  /** Without a connection, all texts are in Noto Sans. */
  constructor(connection?: SqliteConnection) {
    this.connection = connection;
  }

  /** @param fontId of the model's font table; one that it doesn't have is as good as any */
  getFace(fontId: number, isBold: boolean, isItalic: boolean): TrueTypeFont {
    const key = `${fontId}${isBold ? "b" : ""}${isItalic ? "i" : ""}`;
    let face = this.faces.get(key);
    if (!face) {
      face = this.readEmbeddedFace(fontId, isBold, isItalic) ?? getShippedFace(isBold, isItalic);
      this.faces.set(key, face);
    }
    return face;
  }

  /**
   * An id for a font that the model doesn't have yet. It follows from the name, so that copies of the model agree, and lies
   * above the ids that are given out one by one.
   */
  findFreeId(type: FontType | bigint, name: string): number {
    const sql = "SELECT 1 FROM qvf_Font WHERE Id=?";
    let id = Number.parseInt(hash("sha256", `${type},${name}`).slice(0, 7), 16) + 2 ** 28;
    while (this.connection?.readRow(sql, id)) id++;
    return id;
  }

  /** Forgets the faces that were found, after fonts were added. */
  clear(): void {
    this.faces.clear();
  }

  private readEmbeddedFace(fontId: number, isBold: boolean, isItalic: boolean): TrueTypeFont | undefined {
    const { connection } = this;
    const font = connection?.readRow("SELECT Name,Type FROM qvf_Font WHERE Id=?", BigInt(Math.trunc(fontId) || 0));
    if (!connection || !font || toFontType(Number(font[1])) !== FontType.TrueType) return undefined;
    // The face itself if the file has it, else any of the family.
    const rows = connection.readRows(
      `SELECT p.Data FROM qo_Prop p, json_each(CASE WHEN json_valid(p.StrData) THEN p.StrData ELSE '[]' END) face
        WHERE p.Namespace=? AND p.Name=? AND face.value ->> '$.familyName' = ?
        ORDER BY (coalesce(face.value ->> '$.isBold',0)=?) + (coalesce(face.value ->> '$.isItalic',0)=?) DESC, p.Id LIMIT 1`,
      embeddedFaceKey.namespace,
      embeddedFaceKey.name,
      font[0],
      isBold ? 1 : 0,
      isItalic ? 1 : 0,
    );
    const bytes = rows.at(0)?.[0];
    if (!(bytes instanceof Uint8Array)) return undefined;
    try {
      return new TrueTypeFont(bytes, () => getOtherFaces(isBold, getShippedFace(isBold, isItalic)));
    } catch (error) {
      Logger.logWarning("VarnixNative.Fonts", `The embedded font "${String(font[0])}" can't be read: ${String(error)}`);
      return undefined;
    }
  }
}

const systemFonts = new SystemFonts();
const shippedFaces = new Map<string, TrueTypeFont>();
const require = createRequire(import.meta.url);

/** Arrows and other signs that texts rarely have. */
function getSignsFace(): TrueTypeFont {
  return readShippedFace("noto-sans-math/400Regular/NotoSansMath_400Regular.ttf");
}

function getShippedFace(isBold: boolean, isItalic: boolean): TrueTypeFont {
  const name = `${isBold ? "700Bold" : "400Regular"}${isItalic ? "_Italic" : ""}`;
  return readShippedFace(`noto-sans/${name}/NotoSans_${name}.ttf`, () => getOtherFaces(isBold));
}

/** Fonts for what a text's own one lacks. Letters of East Asia come from the computer: fonts with them are large. */
function* getOtherFaces(isBold: boolean, ...first: readonly TrueTypeFont[]): Generator<TrueTypeFont> {
  yield* first;
  yield getSignsFace();
  yield* systemFonts.getFaces(isBold);
}

function readShippedFace(path: string, getOthers?: () => Iterable<TrueTypeFont>): TrueTypeFont {
  let face = shippedFaces.get(path);
  if (!face) {
    face = new TrueTypeFont(readFileSync(require.resolve(`@expo-google-fonts/${path}`)), getOthers);
    shippedFaces.set(path, face);
  }
  return face;
}
