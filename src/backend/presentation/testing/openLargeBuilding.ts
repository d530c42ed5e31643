/*
 * Makes a large model for tests by copying the rows of the sample building inside the database,
 * which avoids inserting each element through the API. A recursive query counts the copies, and
 * `copy` multiplies one table at a time by it, shifting ids by `idStep` for each copy. The same
 * shift in all tables keeps the references between the copied rows intact. The caller has to call
 * `close`, which also removes the folder.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";

/** Far apart enough that the ids of copies don't meet. */
const idStep = 0x10000;

/** The sample building many times over, in models of their own, with an aspect for every second part. */
export function openLargeBuilding(partCount: number): { readonly db: StandaloneDb; readonly close: () => void } {
  const folder = mkdtempSync(join(tmpdir(), "large-building-"));
  const path = join(folder, "building.qvf");
  createSampleModel(path);
  const db = StandaloneDb.openFile(path);
  const { connection, schemas } = db.nativeDb;
  const parts = db.queryEntityIds({ from: "SampleBuilding.Part" }).size;
  // The originals count as well, hence the -1. With 100 parts, a `partCount` of 1000 gives n from
  // 1 to 9, and 250 gives 2 copies, so 300 parts. There is at least one copy, however small
  // `partCount` is.
  const copies = `WITH RECURSIVE copy(n) AS (SELECT 1 UNION ALL SELECT n+1 FROM copy WHERE n<${partCount / parts - 1})`;
  const partition = schemas.findClass("FundoCore", "PhysicalPartition")?.id;
  const model = schemas.findClass("FundoCore", "PhysicalModel")?.id;
  const aspect = schemas.findClass("FundoCore", "ChannelRootAspect")?.id;
  const isCopied = `(Id IN (SELECT Id FROM sample_Part) OR EntoClassId=${partition})`;
  connection.startWriting();
  // Columns without an entry in `changes` are taken over as they are. The rows go to a temporary
  // table first, so that the insertion doesn't read the table that it fills. Arrays in the
  // template become lists with commas.
  const copy = (table: string, changes: Readonly<Record<string, string>>, where: string) => {
    const rows = connection.db.prepare(`SELECT name FROM pragma_table_info('${table}')`).all();
    const names = rows.map(({ name }) => String(name));
    const values = names.map((name) => changes[name] ?? `"${name}"`);
    connection.execute(`CREATE TEMP TABLE source AS SELECT * FROM ${table} WHERE ${where}`);
    connection.execute(
      `INSERT INTO ${table}(${names.map((name) => `"${name}"`)}) ${copies} SELECT ${values} FROM copy JOIN source`,
    );
    connection.execute("DROP TABLE source");
  };
  const Id = `Id+n*${idStep}`;
  // Copied partitions stay in the model of the original, while parts move to the copied model,
  // whose id is shifted like that of its partition. For n=2, 0x25 becomes 0x20025.
  const ModelId = `iif(EntoClassId=${partition}, ModelId, ModelId+n*${idStep})`;
  copy(
    "fundo_Element",
    {
      Id,
      ModelId,
      ParentId: `iif(EntoClassId=${partition}, ParentId, ParentId+n*${idStep})`,
      FederationGuid: "NULL",
      CodeValue: "CodeValue||' '||n",
      UserLabel: "UserLabel||' '||n",
    },
    isCopied,
  );
  copy("fundo_GeometricElement3d", { Id, ModelId }, isCopied);
  copy("sample_Part", { Id }, "TRUE");
  copy("fundo_Model", { Id, ModeledElementId: `ModeledElementId+n*${idStep}` }, `EntoClassId=${model}`);
  // Comes after the copying, so that copies get aspects too. Only odd ids match, which leaves
  // eight different owners, from 1 to 15. As `idStep` is a multiple of 16, a copy has the same
  // owner as its original.
  connection.execute(`INSERT INTO fundo_ElementAspect(EntoClassId,ElementId,Owner)
    SELECT ${aspect}, Id, 'owner '||(Id&15) FROM sample_Part WHERE Id&1`);
  connection.save();
  return {
    db,
    // The database is closed first, as its file lies in the folder that is then removed.
    close() {
      db.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
