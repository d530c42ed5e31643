import { entoSql, type QueryText } from "#backend/presentation/queries/entoSql.ts";
import { type InstanceSet, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, toFullName } from "#backend/presentation/queries/QueriedModel.ts";
import type { PageOptions } from "#common/presentation/PresentationRequests.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type LabeledInstance, writeLabel } from "./readLabels.ts";

export interface FoundInstance extends LabeledInstance {
  readonly id: Id64String;
}

/** What a query orders by before it goes by labels. */
export interface InstanceOrder {
  /** What the order needs besides `this`. */
  readonly joins: QueryText;
  readonly terms: QueryText;
}

/** Reads some instances of a set in order: by label, unless `order` says otherwise. */
export async function readInstances(
  model: QueriedModel,
  set: InstanceSet,
  { start, size }: Required<PageOptions>,
  order?: InstanceOrder,
): Promise<FoundInstance[]> {
  const from = writeFrom(set, { ...(order && { joins: order.joins }) });
  const terms = order ? entoSql`${order.terms}, ` : entoSql``;
  // The id comes last, so that pages fit together.
  const query = entoSql`SELECT this.EntoInstanceId, this.EntoClassId, ${writeLabel(set.root)} ${from}
    ORDER BY ${terms}3 COLLATE NOCASE, 1 LIMIT ${size} OFFSET ${start}`;
  const rows = await model.query<[id: Id64String, className: string, label: string | null]>(query);
  return rows.map(([id, className, label]) => ({ id, className: toFullName(className), label: label ?? "" }));
}

/** Reads all instances of some sets, each set in the order of labels. */
export async function readAll(model: QueriedModel, sets: readonly InstanceSet[]): Promise<FoundInstance[]> {
  const found = sets.map((set) => readInstances(model, set, { start: 0, size: Number.MAX_SAFE_INTEGER }));
  return (await Promise.all(found)).flat();
}
