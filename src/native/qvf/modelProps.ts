/*
 * Reads and writes the properties that belong to a model as a whole. The name and description of
 * the root subject lie in element rows, the others as JSON text in file properties. Reading fails
 * without a root subject but goes on past a property whose text can't be parsed. Writing first
 * checks the numbers and the extents, then updates the root subject, and last saves the properties
 * whose text has changed.
 */
import type { RootSubjectProps, VarnixProps } from "#common/element/VarnixProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { hasOnlyNumbers } from "#native/geometry/hasOnlyNumbers.ts";
import { parseStoredJson } from "#native/schema/storedJson.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { FileProperties } from "./FileProperties.ts";

/** The root subject, and the repository model that holds it with all partitions. */
export const rootId = 1;

/** One file property each, so that two people can change two of them without a conflict. */
const namespace = "qvf_Model";
/**
 * Each name is both a key of the props and the name of a file property, so one added here is read,
 * checked for numbers and written by the loops below.
 */
const stored = ["projectExtents", "globalOrigin", "ecefLocation", "geographicCoordinateSystem"] as const;

/** What holds for the model as a whole. Its name is that of the root subject. */
export function readModelProps(connection: SqliteConnection): VarnixProps {
  const rootSubject = readRootSubject(connection);
  const properties = new FileProperties(connection);
  const values: Partial<Record<(typeof stored)[number], never>> = {};
  for (const name of stored) {
    const json = properties.queryString({ namespace, name });
    if (json === undefined) continue;
    try {
      values[name] = parseStoredJson<never>(json, `The ${name} of the model`);
    } catch (error) {
      // The model is still of use without it.
      Logger.logError("VarnixNative.Qvf", `${connection.path}: ${error}`);
    }
  }
  return { name: rootSubject.name, rootSubject, ...values };
}

/** Writes the properties that are given; one that is there without a value is removed. */
export function writeModelProps(connection: SqliteConnection, props: Partial<VarnixProps>): void {
  // A copy, so that the normalised extents and origin set below don't change the caller's object.
  const values = { ...props };
  for (const name of stored)
    if (!hasOnlyNumbers(props[name]))
      throw new CorvaneError(VarnixStatus.BadArg, `The ${name} holds what is no number`);
  if (props.projectExtents) {
    const range = Range3d.fromJSON(props.projectExtents);
    if (range.isNull) throw new CorvaneError(VarnixStatus.BadArg, "The project extents are not a box");
    values.projectExtents = range.toJSON();
  }
  if (props.globalOrigin) values.globalOrigin = Point3d.fromJSON(props.globalOrigin).toJSON();
  // Comes before the properties are saved: an empty name throws here, while nothing has been
  // written yet.
  if (props.rootSubject) writeRootSubject(connection, props.rootSubject);
  const properties = new FileProperties(connection);
  for (const name of stored) {
    // A key that is absent leaves its property alone, one with the value `undefined` removes it:
    // `{ globalOrigin: undefined }` gets past this line, `{}` doesn't.
    if (!Object.hasOwn(values, name)) continue;
    const text = values[name] === undefined ? undefined : JSON.stringify(values[name]);
    if (text !== properties.queryString({ namespace, name })) properties.save({ namespace, name }, text);
  }
}

function readRootSubject(connection: SqliteConnection): RootSubjectProps {
  // The left join still gives a row when the element has none in `fundo_Subject`; the description
  // is then null.
  const row = connection.readRow(
    "SELECT e.CodeValue, s.Description FROM fundo_Element e LEFT JOIN fundo_Subject s ON s.Id=e.Id WHERE e.Id=?",
    rootId,
  );
  if (!row) throw new CorvaneError(VarnixStatus.NotFound, `${connection.path} has no root subject`);
  const [name, description] = row;
  // A null description is left out, so that it equals one missing from the props when
  // `writeRootSubject` compares them.
  return { name: String(name ?? ""), ...(description !== null && { description: String(description) }) };
}

function writeRootSubject(connection: SqliteConnection, { name, description }: RootSubjectProps): void {
  const known = readRootSubject(connection);
  if (name === known.name && description === known.description) return;
  if (!name) throw new CorvaneError(VarnixStatus.BadArg, "The root subject needs a name");
  connection.write("UPDATE fundo_Element SET CodeValue=?, LastMod=julianday('now') WHERE Id=?", name, rootId);
  // Both values are replaced together: props with only a name clear a stored description.
  connection.write("UPDATE fundo_Subject SET Description=? WHERE Id=?", description ?? null, rootId);
}
