/*
 * Answers questions about elements given by id, either through calls of the read interface or
 * through queries built here and run by a query reader. The queries bind the ids as one set named
 * `ids`, which `InVirtualSet` tests against. Placements take two queries, one for 3d and one for
 * 2d elements, each with its own row type and a function that brings its rows into the common
 * shape.
 */
import type { CodeProps } from "#common/element/Code.ts";
import type { ElementLoadProps, ElementProps } from "#common/element/ElementProps.ts";
import type { Placement2dProps } from "#common/element/Placement2d.ts";
import type { Placement3dProps } from "#common/element/Placement3d.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

export type ElementPlacement = (Placement3dProps | Placement2dProps) & {
  readonly id: Id64String;
  /** The ids of its model and category. */
  readonly model: Id64String;
  readonly category: Id64String;
};

export interface GetPlacementsOptions {
  /** Which elements to look at; both kinds when left out. */
  readonly type?: "3d" | "2d";
}

/** The elements of a connection. */
export class ConnectionElements {
  private readonly varnix: VarnixConnection;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  get rootSubjectId(): Id64String {
    return "0x1";
  }

  /** Returns the records of those elements that exist, without their geometry. */
  async getProps(ids: Id64Arg): Promise<ElementProps[]> {
    const given = [...Id64.iterable(ids)];
    // A closed connection gives the same empty list as empty input, and no request is sent, so the
    // result alone doesn't tell the two apart.
    if (!this.varnix.isOpen || given.length === 0) return [];
    return this.varnix.read.getElementProps(this.varnix.getRpcProps(), given);
  }

  /** Returns the record of one element; `undefined` when there is none. */
  async loadProps(
    identifier: Id64String | GuidString | CodeProps,
    options?: Omit<ElementLoadProps, "id" | "federationGuid" | "code">,
  ): Promise<ElementProps | undefined> {
    if (!this.varnix.isOpen) return undefined;
    return this.varnix.read.loadElementProps(this.varnix.getRpcProps(), identifier, options);
  }

  /** Returns where elements lie and how large they are. Elements without geometry are left out. */
  async getPlacements(ids: Id64Arg, { type }: GetPlacementsOptions = {}): Promise<ElementPlacement[]> {
    const given = [...Id64.iterable(ids)];
    if (!this.varnix.isOpen || given.length === 0) return [];
    // Both queries get the full list of ids, since each finds only elements of its own kind. A
    // kind that `type` excludes becomes an empty list without a query.
    const [spatial, planar] = await Promise.all([
      type === "2d" ? [] : this.queryPlacements(given, placements3dQuery, readPlacement3d),
      type === "3d" ? [] : this.queryPlacements(given, placements2dQuery, readPlacement2d),
    ]);
    // The 3d placements come first, so the result doesn't follow the order of the ids. Match
    // entries by `id`, not by position.
    return [...spatial, ...planar];
  }

  /** Returns the box around elements in space, which takes far less time than to ask where each of them lies. */
  async getRange(ids: Id64Arg): Promise<Range3d> {
    if (!this.varnix.isOpen) return Range3d.createNull();
    const compressed = CompactIdSet.compress(Id64.iterable(ids));
    return Range3d.fromJSON(await this.varnix.read.findElementRange(this.varnix.getRpcProps(), compressed));
  }

  /** Returns the models of elements, each once. */
  findModels(ids: Id64Arg): Promise<Id64String[]> {
    return this.queryIds(
      "SELECT DISTINCT Model.Id FROM FundoCore.Element WHERE InVirtualSet(:ids, EntoInstanceId)",
      ids,
    );
  }

  /** Returns the categories of elements, each once. */
  findCategories(ids: Id64Arg): Promise<Id64String[]> {
    const select = (name: string) =>
      `SELECT Category.Id FROM FundoCore.${name} WHERE InVirtualSet(:ids, EntoInstanceId)`;
    // `UNION` drops repeated rows, also those within one half: three elements in categories 0x11,
    // 0x11 and 0x12 give two ids. Neither half needs `DISTINCT` for that.
    return this.queryIds(`${select("GeometricElement3d")} UNION ${select("GeometricElement2d")}`, ids);
  }

  private async queryIds(query: string, ids: Id64Arg): Promise<Id64String[]> {
    const reader = this.varnix.createQueryReader(query, new QueryBinder().bindIdSet("ids", ids));
    // No row format is requested here, so each row is taken as an array with the one selected
    // column.
    return ((await reader.toArray()) as [Id64String][]).map(([id]) => id);
  }

  private async queryPlacements<Row>(
    ids: readonly Id64String[],
    query: string,
    read: (row: Row) => ElementPlacement,
  ): Promise<ElementPlacement[]> {
    const reader = this.varnix.createQueryReader(query, new QueryBinder().bindIdSet("ids", ids), {
      rowFormat: QueryRowFormat.UseJsPropertyNames,
    });
    // Nothing checks this cast: the aliases in the query have to match the field names of `Row`,
    // or `read` finds them undefined.
    return ((await reader.toArray()) as Row[]).map(read);
  }
}

interface XYZRow {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}

/**
 * The `IS NOT NULL` tests are what lets `Placement3dRow` declare origin, low and high as required.
 * The angles aren't tested, so they are optional there.
 */
const placements3dQuery = `SELECT EntoInstanceId AS id, Model.Id AS model, Category.Id AS category, Origin AS origin, Yaw AS yaw, Pitch AS pitch, Roll AS roll,
    BoxLow AS low, BoxHigh AS high
  FROM FundoCore.GeometricElement3d
  WHERE InVirtualSet(:ids, EntoInstanceId) AND Origin IS NOT NULL AND BoxLow IS NOT NULL AND BoxHigh IS NOT NULL`;

interface Placement3dRow extends Pick<ElementPlacement, "id" | "model" | "category"> {
  readonly origin: XYZRow;
  readonly yaw?: number;
  readonly pitch?: number;
  readonly roll?: number;
  readonly low: XYZRow;
  readonly high: XYZRow;
}

function readPlacement3d(row: Placement3dRow): ElementPlacement {
  // An angle that the row lacks counts as 0: a row with only yaw 90 gives yaw 90, pitch 0 and roll
  // 0.
  const { id, model, category, origin, yaw = 0, pitch = 0, roll = 0, low, high } = row;
  return { id, model, category, origin, angles: { yaw, pitch, roll }, bbox: { low, high } };
}

const placements2dQuery = `SELECT EntoInstanceId AS id, Model.Id AS model, Category.Id AS category, Origin AS origin, Rotation AS angle, BoxLow AS low, BoxHigh AS high
  FROM FundoCore.GeometricElement2d
  WHERE InVirtualSet(:ids, EntoInstanceId) AND Origin IS NOT NULL AND BoxLow IS NOT NULL AND BoxHigh IS NOT NULL`;

interface Placement2dRow extends Pick<ElementPlacement, "id" | "model" | "category"> {
  readonly origin: XYZRow;
  readonly angle?: number;
  readonly low: XYZRow;
  readonly high: XYZRow;
}

/**
 * A planar placement carries a single `angle` where a spatial one has `angles`, which lets users
 * of the union tell them apart.
 */
function readPlacement2d({ id, model, category, origin, angle = 0, low, high }: Placement2dRow): ElementPlacement {
  return { id, model, category, origin, angle, bbox: { low, high } };
}
