/*
 * Builds a model file from nothing under a temporary name beside the target and renames it once it
 * is complete. The steps depend on each other: the file format and schemas come first, then the
 * root subject, whose class ids are read back from the imported schemas, then properties and ids.
 * On an error the temporary file is removed and the error passed on.
 */
import { existsSync, rmSync } from "node:fs";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { defaultProjectExtents, type RootSubjectProps, type VarnixProps } from "#common/element/VarnixProps.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { modelSchemas } from "#native/builtin/builtInSchemas.ts";
import { importSchemas } from "#native/schema/importSchemas.ts";
import { loadFileSchemas } from "#native/schema/loadFileSchemas.ts";
import { guidToBytes } from "#native/sqlite/ids.ts";
import { renameDbFile } from "#native/sqlite/renameDbFile.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { coreTables } from "./qvf/coreTables.ts";
import { FileIds } from "./qvf/FileIds.ts";
import { writeFileFormat } from "./qvf/fileFormat.ts";
import { rootId, writeModelProps } from "./qvf/modelProps.ts";

export interface CreateModelFileProps extends VarnixProps {
  /** The model's id; a new one when left out. */
  readonly varnixId?: GuidString;
  /** The project that the model belongs to; none when left out. */
  readonly daxelId?: GuidString;
}

/** Makes a new model file with the built-in schemas and a root subject. Refuses a path that exists. */
export function createModelFile(path: string, props: CreateModelFileProps): void {
  // Both checks come before the connection, so a refusal leaves no file behind.
  if (!props.rootSubject?.name) throw new CorvaneError(VarnixStatus.BadArg, "A model needs a root subject with a name");
  if (existsSync(path)) throw new CorvaneError(DbResult.QO_SQLITE_CANTOPEN, `${path} exists already`);
  // Under its name there is never half a file, whatever happens meanwhile.
  const unfinished = `${path}.${Guid.createValue()}.new`;
  const connection = new SqliteConnection(unfinished, { create: true });
  try {
    // This must come before the first table; see `SqliteConnection.shrink`.
    connection.execute("PRAGMA auto_vacuum=INCREMENTAL");
    writeFileFormat(connection);
    connection.startWriting();
    connection.execute(coreTables);
    importSchemas(connection, modelSchemas);
    writeRoot(connection, props.rootSubject);
    // The caller's props come last and replace the defaults of the same name.
    writeModelProps(connection, { projectExtents: defaultProjectExtents, globalOrigin: [0, 0, 0], ...props });
    const ids = new FileIds(connection);
    ids.varnixId = props.varnixId ?? Guid.createValue();
    ids.daxelId = props.daxelId ?? Guid.empty;
    ids.briefcaseId = BriefcaseIdValue.Unassigned;
    connection.save();
    // The file is closed before it gets its final name.
    connection.close();
    renameDbFile(unfinished, path);
  } catch (error) {
    // This can be the second call of close, when only the renaming failed.
    connection.close();
    rmSync(unfinished, { force: true });
    throw error;
  }
}

/**
 * Writes one row for each name in FundoCodeSpec. This has to come before the root subject, whose
 * insert looks up its spec by name.
 */
function writeCodeSpecs(connection: SqliteConnection, classId: number): void {
  for (const name of Object.values(FundoCodeSpec))
    connection.write("INSERT INTO fundo_CodeSpec(EntoClassId,Name,JsonProperties) VALUES(?,?,'{}')", classId, name);
}

/** The root subject lies in the repository model, which details nothing else. */
function writeRoot(connection: SqliteConnection, { name, description }: RootSubjectProps): void {
  // The ids of classes were given out by the import, so they are read from the file instead of
  // being assumed.
  const schemas = loadFileSchemas(connection);
  const idOf = (className: string) => schemas.findClass("FundoCore", className)?.id ?? 0;
  writeCodeSpecs(connection, idOf("CodeSpec"));
  const subject = idOf("Subject");
  // ?1 is used three times: the root subject has the root id, lies in the model of that id and is
  // the scope of its own code.
  connection.write(
    `INSERT INTO fundo_Element(Id,EntoClassId,ModelId,CodeSpecId,CodeScopeId,CodeValue,FederationGuid,LastMod)
      VALUES(?1,?2,?1,(SELECT Id FROM fundo_CodeSpec WHERE Name=?3),?1,?4,?5,julianday('now'))`,
    rootId,
    subject,
    FundoCodeSpec.subject,
    name,
    guidToBytes(Guid.createValue()),
  );
  connection.write(
    "INSERT INTO fundo_Subject(Id,EntoClassId,Description) VALUES(?,?,?)",
    rootId,
    subject,
    description ?? null,
  );
  // A model shares its id with the element that it details, here the root subject.
  connection.write(
    `INSERT INTO fundo_Model(Id,EntoClassId,ModeledElementId,ModeledElementRelClassId,LastMod)
      VALUES(?1,?2,?1,?3,julianday('now'))`,
    rootId,
    idOf("RepositoryModel"),
    idOf("ModelModelsElement"),
  );
}
