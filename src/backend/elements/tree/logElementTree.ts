/*
 * Writes trace lines about elements and models, for whoever deletes or inspects a tree. Both
 * exported functions return before reading the database when traces are off, so calling them for
 * each deleted element costs little.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Element } from "#backend/elements/Element.ts";
import { Model } from "#backend/elements/models/Model.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";

const category = BackendLoggerCategory.ElementTree;
/**
 * Asked on each call, because the level can change while the process runs.
 */
const isLogging = () => Logger.isEnabled(category, LogLevel.Trace);

/** Leaves a trace of what happens to an element. `scope` is the top of the tree that it is in. */
export function logElement(
  op: string,
  varnix: VarnixDb,
  elementId: Id64String,
  scope?: Id64String,
  logChildren = false,
): void {
  if (!isLogging()) return;
  const element = varnix.elements.getElement(elementId, Element);
  Logger.logTrace(category, `${op} ${describe(element, element.getDisplayLabel())} ${describeScope(scope)}`);
  if (!logChildren) return;
  // Goes down through all descendants. The mark is the same at each level, so the lines show order
  // but not depth.
  for (const child of varnix.elements.queryChildren(elementId)) logElement(" - ", varnix, child, scope, true);
}

/** Leaves a trace of what happens to a model, and on demand of the elements in it. */
export function logModel(
  op: string,
  varnix: VarnixDb,
  modelId: Id64String,
  scope?: Id64String,
  logElements = false,
): void {
  if (!isLogging()) return;
  const model = varnix.models.getModel(modelId, Model);
  Logger.logTrace(category, `${op} ${describe(model, model.name)} ${describeScope(scope)}`);
  if (!logElements) return;
  const elementIds = varnix.withQueryReader(
    `select entoinstanceid from ${Element.classFullName} where Model.Id = ?`,
    (reader) => Array.from(reader, ([id]) => String(id)),
    new QueryBinder().bindId(1, modelId),
  );
  // Doesn't ask for children: they are in the same model, so the query has already found them, and
  // they would appear twice.
  for (const id of elementIds) logElement(" - ", varnix, id, scope);
}

/**
 * Gives, for example, `Pipe 0x1a "Hot main 0"`.
 */
function describe({ className, id }: Element | Model, name: string): string {
  return `${className} ${id} "${name}"`;
}

function describeScope(scope: Id64String | undefined): string {
  return scope === undefined ? "" : `in the tree of ${scope}`;
}
