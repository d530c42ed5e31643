import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { type InstanceSet, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, toFullName, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { compressDecimals } from "#core/ids/compressDecimals.ts";
import { readIntegers } from "#core/ids/readIntegers.ts";

/** Which instances a set has. */
export interface SetMembers {
  /** The ids of each class, keyed by the class's full name, in the order of the classes. */
  readonly ids: ReadonlyMap<string, CompressedId64Set>;
  /** Whether it is faster to go through all instances of the model than to look at each of these. */
  readonly areMost: boolean;
}

/** Looking an instance up takes about as long as going past this many. */
const lookUpCost = 3;
/** Up to this many are always looked up: to count all instances first wouldn't be worth it. */
const manyInstances = 2000;

export async function readMembers(model: QueriedModel, set: InstanceSet): Promise<SetMembers> {
  const wanted = set.ids === undefined ? undefined : CompressedId64Set.toNumbers(set.ids);
  const areMost =
    wanted !== undefined && wanted.length > manyInstances && (await isMostOfAll(model, set, wanted.length));
  const all: InstanceSet = { root: set.root, condition: entoSql`TRUE` };
  const query = entoSql`SELECT this.EntoClassId, group_concat(this.EntoInstanceId) ${writeFrom(areMost ? all : set)} GROUP BY 1`;
  // One row a class is read much faster than one an instance.
  const rows = await model.query<[className: string, decimals: string]>(query);
  const classes = rows.map(([className, decimals]) => {
    const ids = areMost ? compressCommon(decimals, wanted) : compressDecimals(decimals);
    return [toFullName(className), ids] as const;
  });
  const found = classes.filter(([, ids]) => ids !== "").sort(([a], [b]) => (a < b ? -1 : 1));
  return { ids: new Map(found), areMost };
}

async function isMostOfAll(model: QueriedModel, { root }: InstanceSet, count: number): Promise<boolean> {
  const limit = count * lookUpCost;
  const [[total]] = await model.query<[number]>(
    entoSql`SELECT count(*) FROM (SELECT 1 FROM ${writeClass(root)} LIMIT ${limit + 1})`,
  );
  return total <= limit;
}

/** Compresses the ids that are also in a list of numbers. */
function compressCommon(decimals: string, wanted: Float64Array): CompressedId64Set {
  const numbers = readIntegers(decimals);
  if (numbers) return CompressedId64Set.compressNumbers(intersect(numbers, wanted));
  // Some are larger than all that are wanted.
  const known = new Set(wanted);
  return compressDecimals(
    decimals
      .split(",")
      .filter((id) => known.has(Number(id)))
      .join(),
  );
}

/** Returns the numbers that are also in the other list, which is in order. It is fast when they are in order, too. */
function intersect(numbers: Float64Array, others: Float64Array): Float64Array {
  const common = new Float64Array(numbers.length);
  let length = 0;
  let other = 0;
  for (let i = 0; i < numbers.length; i++) {
    const number = numbers[i];
    if (number < numbers[i - 1]) other = 0;
    // The next one is mostly near.
    let step = 1;
    while (others[other + step] < number) step *= 2;
    let low = other;
    let high = Math.min(other + step, others.length);
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (others[middle] < number) low = middle + 1;
      else high = middle;
    }
    other = low;
    if (others[other] === number) common[length++] = number;
  }
  return common.subarray(0, length);
}
