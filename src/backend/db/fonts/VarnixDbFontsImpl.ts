/*
 * Keeps the font table of a model and the font files embedded in it as file properties. Lookups by
 * name or id query the table directly, while pages get a map that is built on first use. New fonts
 * go through one path: look, take the schema lock or reserve an id, look again, insert. Embedding
 * a file takes the lock first, stores faces and bytes, then adds a font for each family name.
 * Whatever adds a font or a file ends by dropping the cached map and the native fonts.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { FontMap, type FontProps, type FontType, toFontType } from "#common/text/FontMap.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { JsonUtils } from "#core/json/JsonUtils.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { SqliteStatement } from "#native/VarnixNative.ts";
import { embeddedFaceKey, type FontFaceProps } from "#native/VarnixNative.ts";
import type { FontDescriptor, FontFile, VarnixDbFonts } from "./VarnixDbFonts.ts";

/** A font file as a model holds it. */
class EmbeddedFontFile implements FontFile {
  readonly type: FontType;
  readonly faces: readonly FontFaceProps[];
  private readonly varnix: VarnixDb;
  private readonly id: number;

  /**
   * The list of faces must not be empty, because the type of the file is taken from its first
   * face.
   */
  constructor(varnix: VarnixDb, id: number, faces: readonly FontFaceProps[]) {
    this.varnix = varnix;
    this.id = id;
    this.type = toFontType(faces[0].type);
    this.faces = faces;
  }

  /**
   * The bytes are read from the model at each call and not kept, so listing the files stays cheap.
   * It throws when the property was deleted after the file was listed.
   */
  readBytes(): Uint8Array {
    const bytes = this.varnix.queryFilePropertyBlob({ ...embeddedFaceKey, id: this.id });
    if (!bytes) throw new Error(`The font file of "${this.faces[0].familyName}" is gone`);
    return bytes;
  }
}

export class VarnixDbFontsImpl implements VarnixDbFonts {
  private readonly varnix: VarnixDb;
  private map: FontMap | undefined;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  get fontMap(): FontMap {
    // Built on first use and kept until clearCache. A row added to the table without clearing
    // wouldn't show up here.
    this.map ??= new FontMap({ fonts: this.queryFonts() });
    return this.map;
  }

  /**
   * Both have to go together: the map is what pages see, and the native fonts are a cache of their
   * own beside it.
   */
  clearCache(): void {
    this.map = undefined;
    this.varnix.nativeDb.fonts.clear();
  }

  findId({ name, type }: { readonly name: string; readonly type?: FontType }): number | undefined {
    // Without a type, the rows of that name are sorted and the first one is taken. With Arial as
    // TrueType under id 1 and as Shx under id 2, the name alone gives 1.
    const sql = `SELECT Id FROM qvf_Font WHERE Name=?${type === undefined ? " ORDER BY Type ASC" : " AND Type=?"}`;
    return this.varnix.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindString(1, name);
      if (type !== undefined) statement.bindInteger(2, type);
      return statement.nextRow() ? statement.getValueInteger(0) : undefined;
    });
  }

  findDescriptor(id: number): FontDescriptor | undefined {
    return this.varnix.withPreparedSqliteStatement("SELECT Name,Type FROM qvf_Font WHERE Id=?", (statement) => {
      statement.bindInteger(1, id);
      // A missing row and a row with an empty name are treated alike: the model doesn't have that
      // font.
      const name = statement.nextRow() ? statement.getValueString(0) : "";
      return name === "" ? undefined : { name, type: toFontType(statement.getValueInteger(1)) };
    });
  }

  queryFonts(): FontProps[] {
    return this.varnix.withPreparedSqliteStatement("SELECT Id,Name,Type FROM qvf_Font", (statement) => {
      const fonts: FontProps[] = [];
      while (statement.nextRow()) {
        const name = statement.getValueString(1);
        // Fonts without a name are left out, in line with findDescriptor, which doesn't know them
        // either.
        if (name !== "")
          fonts.push({ id: statement.getValueInteger(0), name, type: toFontType(statement.getValueInteger(2)) });
      }
      return fonts;
    });
  }

  queryEmbeddedFontFiles(): FontFile[] {
    const sql = "SELECT Id,StrData FROM qo_Prop WHERE Namespace=? AND Name=?";
    return this.varnix.withSqliteStatement(sql, (statement) => {
      const files: FontFile[] = [];
      statement.bindString(1, embeddedFaceKey.namespace);
      statement.bindString(2, embeddedFaceKey.name);
      while (statement.nextRow()) {
        // A row whose faces can't be used is passed over, so that one bad entry doesn't hide the
        // other files.
        const faces = parseFaces(statement);
        if (faces) files.push(new EmbeddedFontFile(this.varnix, statement.getValueInteger(0), faces));
      }
      return files;
    });
  }

  async embedFontFile({ file }: { readonly file: FontFile }): Promise<void> {
    // Checked before the lock is taken, so a useless file costs no lock and changes nothing.
    if (file.faces.length === 0) throw new Error("A font file without faces can't be embedded");
    await this.varnix.locks.acquireSchemaLock();
    // This text is both what is stored and what is compared. The order of keys in a face therefore
    // counts.
    const faces = JSON.stringify(file.faces);
    // The same file again would only take up room.
    if (!this.queryEmbeddedFontFiles().some((embedded) => JSON.stringify(embedded.faces) === faces)) {
      const id = this.varnix.queryNextAvailableFileProperty(embeddedFaceKey);
      this.varnix.nativeDb.properties.save({ ...embeddedFaceKey, id }, faces, file.readBytes());
    }
    // Several faces may share a family, such as regular and bold, and the set makes one font of
    // them. The schema lock is already held here, hence the true.
    for (const name of new Set(file.faces.map(({ familyName }) => familyName)))
      await this.acquire({ name, type: file.type }, true);
    // Needed even when acquire found each name and added nothing, since the new file can change
    // how existing fonts are measured.
    this.clearCache();
  }

  acquireId(font: FontDescriptor): Promise<number> {
    return this.acquire(font, false);
  }

  /**
   * Returns the id of a known font without any lock. Otherwise a code service reserves the id, or
   * the schema lock protects the numbering unless the caller holds it already.
   */
  private async acquire(font: FontDescriptor, hasSchemaLock: boolean): Promise<number> {
    const known = this.findId(font);
    if (known !== undefined) return known;
    const codes = this.varnix.codeService?.internalCodes;
    // Two who add a font at the same time would give it the same id as another one's.
    if (!codes && !hasSchemaLock) await this.varnix.locks.acquireSchemaLock();
    // Without a code service this yields undefined, and findFreeId chooses the id below.
    const reserved = await codes?.writeLocker.reserveFontId({ fontName: font.name, fontType: font.type });
    // Another call may have added the font during the awaits above. From here to the insert
    // nothing is awaited, so no other call in this process can come between. If two calls reserve
    // 41 and 42 for one font, the second finds 41 here and returns it.
    const added = this.findId(font);
    if (added !== undefined) return added;
    const id = reserved ?? this.findFreeId(font);
    this.insertFont(id, font);
    this.clearCache();
    return id;
  }

  private findFreeId({ name, type }: FontDescriptor): number {
    const { nativeDb } = this.varnix;
    // Copies of a model must not give one id to two fonts.
    if (nativeDb.ids.briefcaseId !== BriefcaseIdValue.Unassigned) return nativeDb.fonts.findFreeId(type, name);
    // MAX gives a row even for an empty table, with NULL in it, which counts as 0. An empty table
    // thus starts at 1, and one with ids 1 and 2 goes on with 3.
    const last = this.varnix.withSqliteStatement("SELECT MAX(Id) FROM qvf_Font", (statement) =>
      statement.nextRow() ? statement.getValueIntegerMaybe(0) : undefined,
    );
    return (last ?? 0) + 1;
  }

  private insertFont(id: number, { name, type }: FontDescriptor): void {
    const result = this.varnix.withSqliteStatement(
      "INSERT INTO qvf_Font (Id,Type,Name) VALUES (?,?,?)",
      (statement) => {
        statement.bindInteger(1, id);
        statement.bindInteger(2, type);
        statement.bindString(3, name);
        return statement.step();
      },
    );
    // An insert returns no rows, so anything but done means that the font wasn't added. Throwing
    // keeps acquire from returning an id that isn't in the table.
    if (result !== DbResult.QO_SQLITE_DONE) throw new Error("Failed to insert font Id mapping");
  }
}

/** `undefined` for a list that describes no file. */
function parseFaces(statement: SqliteStatement): readonly FontFaceProps[] | undefined {
  // Text that isn't JSON is logged and the row skipped. The statement must stand on a row with the
  // faces in its second column.
  try {
    const faces: unknown = JSON.parse(statement.getValueString(1));
    // A list such as [] or [null] parses but is refused without a log entry. EmbeddedFontFile
    // relies on this when it reads the first face.
    return Array.isArray(faces) && faces.length > 0 && faces.every(JsonUtils.isObject)
      ? (faces as unknown as readonly FontFaceProps[])
      : undefined;
  } catch (error) {
    Logger.logException(BackendLoggerCategory.VarnixDb, error);
    return undefined;
  }
}
