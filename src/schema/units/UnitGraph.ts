import { parseDefinition } from "#quantity/units/parseDefinition.ts";
import { UnitConversion } from "#quantity/units/UnitConversion.ts";
import { UnitConversionGraph } from "#quantity/units/UnitConversionGraph.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { Constant } from "#schema/model/quantities/Constant.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import type { Schema } from "#schema/Schema.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";

/** How often each base unit is a factor of a unit, by the base units' full names. */
export type BaseUnitsMap = Map<string, number>;

/** The conversions from the base units to each unit on the way to one, by full name. */
export type ConversionStore = Map<string, UnitConversion>;

/**
 * Units and constants with what they are defined by, down to the base units. It grows with the units that are asked
 * for, and loads their schemas as it goes.
 */
export class UnitGraph {
  private readonly context: SchemaContext;
  private readonly graph = new UnitConversionGraph<Unit | Constant>();
  private readonly unitsInProgress = new Map<string, Promise<void>>();
  /** What the units in progress wait for, by full names. */
  private readonly awaited = new Map<string, readonly string[]>();

  constructor(context: SchemaContext) {
    this.context = context;
    this.graph.setGraph("Unit tree processor");
  }

  /** Resolves when the unit and all that its definition names, directly or not, are there. */
  async addUnit(unit: Unit | Constant): Promise<void> {
    const { fullName } = unit;
    const pending = this.unitsInProgress.get(fullName);
    if (pending !== undefined) return pending;
    if (this.isComplete(fullName)) return;
    this.graph.setNode(fullName, unit);
    if (this.isIdentity(unit)) return;
    const addition = this.addUnitToGraph(unit);
    this.unitsInProgress.set(fullName, addition);
    try {
      await addition;
    } finally {
      this.unitsInProgress.delete(fullName);
      this.awaited.delete(fullName);
    }
  }

  /** A unit whose addition failed is there too, but without edges: the next addition tries again. */
  private isComplete(fullName: string): boolean {
    const unit = this.graph.node(fullName);
    return unit !== undefined && (this.isIdentity(unit) || this.graph.outEdges(fullName)?.length !== 0);
  }

  private async addUnitToGraph(unit: Unit | Constant): Promise<void> {
    const { fullName, definition, schema } = unit;
    const terms = Array.from(parseDefinition(definition).values());
    const items = await Promise.all(terms.map(({ name }) => this.resolveUnit(name, schema)));
    const names = items.map((item) => item.fullName);
    // A definition that refers back to itself would wait for itself.
    if (names.some((name) => this.isWaitingFor(name, fullName)))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The definition of "${fullName}", "${definition}", leads back to itself.`,
      );
    this.awaited.set(fullName, names);
    await Promise.all(items.map((item) => this.addUnit(item)));
    // The same item may be named in two ways.
    for (const [i, name] of names.entries()) {
      const exponent = terms[i].exponent + (this.graph.edge(fullName, name)?.exponent ?? 0);
      this.graph.setEdge(fullName, name, { exponent });
    }
  }

  private isWaitingFor(fullName: string, other: string): boolean {
    return (
      fullName === other || (this.awaited.get(fullName)?.some((awaited) => this.isWaitingFor(awaited, other)) ?? false)
    );
  }

  /** Finds what a definition in `schema` names: "FT" there, "Units.FT" elsewhere, "u:FT" by the schema's alias. */
  async resolveUnit(name: string, schema: Schema): Promise<Unit | Constant> {
    const [qualifier, itemName] = parseFullName(name);
    let schemaName = qualifier || schema.name;
    if (name.includes(":"))
      schemaName = isSameName(qualifier, schema.alias)
        ? schema.name
        : (schema.getReferenceNameByAlias(qualifier) ?? qualifier);
    const item = await this.context.getSchemaItem(schemaName, itemName);
    if (Unit.isUnit(item) || Constant.isConstant(item)) return item;
    throw new EntoSchemaError(
      EntoSchemaStatus.InvalidEntoJson,
      `A definition in the schema ${schema.name} names "${name}", which is no unit or constant.`,
    );
  }

  /** Whether the unit is a base unit: one that is defined by its own name. */
  isIdentity({ definition, name }: Unit | Constant): boolean {
    return definition === name;
  }

  /** Works out the conversions on the way to a unit that is in the graph, and adds up its base units. */
  reduce({ fullName }: Unit | Constant, baseUnitsMap: BaseUnitsMap): ConversionStore {
    const step = (store: ConversionStore, name: string) => this.reducingFunction(store, name);
    return dfsReduce(this.graph, fullName, step, new Map(), baseUnitsMap, 1);
  }

  /** Puts together the conversion of one unit from those of its definition, which are in the store. */
  private reducingFunction(store: ConversionStore, fullName: string): ConversionStore {
    let conversion = UnitConversion.identity;
    for (const { w } of this.graph.outEdges(fullName) ?? []) {
      const exponent = this.graph.edge(fullName, w)?.exponent ?? 1;
      conversion = conversion.multiply((store.get(w) ?? UnitConversion.identity).raise(exponent));
    }
    const item = this.graph.node(fullName);
    return store.set(fullName, item === undefined ? conversion : conversion.compose(UnitConversion.from(item)));
  }
}

function isSameName(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}

/**
 * Folds the graph from one node on, each node after those below it, once for every path to it. The exponents along
 * the paths to a node without edges add up in `baseUnitsMap`.
 */
export function dfsReduce<Node, Value>(
  graph: UnitConversionGraph<Node>,
  key: string,
  op: (value: Value, key: string) => Value,
  initial: Value,
  baseUnitsMap: BaseUnitsMap,
  accumulatedExponent: number,
): Value {
  const edges = graph.outEdges(key) ?? [];
  let value = initial;
  for (const { v, w } of edges) {
    const exponent = accumulatedExponent * (graph.edge(v, w)?.exponent ?? 1);
    value = dfsReduce(graph, w, op, value, baseUnitsMap, exponent);
  }
  if (edges.length === 0) baseUnitsMap.set(key, (baseUnitsMap.get(key) ?? 0) + accumulatedExponent);
  return op(value, key);
}
