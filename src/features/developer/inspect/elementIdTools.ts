/*
 * Works with element ids in the selected view: one tool selects elements by id, the others look up
 * an id that belongs to a given one. The lookups share `SourceAspectIdTool`, which parses the
 * words, binds the given id, runs the query, and tells or copies the answer. Subclasses supply
 * only the query, which must name its result column `resultId` and take the given id as parameter
 * 1.
 */
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { parseArgs } from "#features/developer/keyin/arguments.ts";
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { describeFailure, tell, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";

export class SelectElementsByIdTool extends Tool {
  static override readonly toolId = "SelectElementsById";
  static override readonly minArgs = 1;
  static override readonly maxArgs = undefined;

  override async run(...ids: Id64String[]): Promise<boolean> {
    // The ids replace the present selection and are not checked here; without a selected view
    // nothing happens.
    AppServices.viewManager.selectedView?.varnix.selectionSet.replace(ids);
    return true;
  }
}

/** Looks up the id that belongs to another one, "i=0x21"; with "c=1" it also copies it. */
export abstract class SourceAspectIdTool extends Tool {
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  /** Returns a query for `resultId`, whose parameter is the id. */
  protected abstract getEntoSql(queryId: string): string;

  override async run(queryId?: string, copies = false): Promise<boolean> {
    const varnix = AppServices.viewManager.selectedView?.varnix;
    if (!queryId || !varnix) return true;
    // A failed query becomes its description, which then takes the place of the id both in the
    // message and on the clipboard.
    const resultId = await this.find(queryId, varnix).catch(describeFailure);
    if (copies) await copyStringToClipboard(resultId);
    tell(`${queryId} => ${resultId}`);
    return true;
  }

  private async find(queryId: string, varnix: VarnixConnection): Promise<string> {
    // The id is bound as a string and not written into the query text. One row is enough, since
    // only the first is read.
    const reader = varnix.createQueryReader(this.getEntoSql(queryId), new QueryBinder().bindString(1, queryId), {
      rowFormat: QueryRowFormat.UseEntoSqlPropertyNames,
      limit: { count: 1 },
    });
    const [row] = (await reader.toArray()) as { readonly resultId?: unknown }[];
    // No row, or a value that isn't a string, such as null, gives the text for not found.
    return typeof row?.resultId === "string" ? row.resultId : translate("messages.notFound");
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    const reader = parseArgs(args);
    // "i=0x21 c=1" looks up 0x21 and copies the answer; without "i", `run` ends quietly.
    return this.run(reader.get("i"), reader.getBoolean("c"));
  }
}

export class FindModelOfElementTool extends SourceAspectIdTool {
  static override readonly toolId = "ElementToModel";

  protected override getEntoSql(): string {
    return "SELECT Model.Id resultId FROM FundoCore.Element WHERE EntoInstanceId = ?";
  }
}

export class FindCategoryOfElementTool extends SourceAspectIdTool {
  static override readonly toolId = "ElementToCategory";

  protected override getEntoSql(): string {
    // The numbered parameter lets both halves of the union use the one bound id; two plain
    // question marks would be two parameters, the second of them unbound.
    const select = (name: string) => `SELECT Category.Id resultId FROM FundoCore.${name} WHERE EntoInstanceId = ?1`;
    // Categories are properties of the 3d and 2d classes, not of `Element`, so both are searched.
    // An element is in one of them at most.
    return `${select("GeometricElement3d")} UNION ALL ${select("GeometricElement2d")}`;
  }
}

export class FindElementByGuidTool extends SourceAspectIdTool {
  static override readonly toolId = "GuidToElement";

  protected override getEntoSql(): string {
    // Here the value of "i" is a GUID instead of an element id.
    return "SELECT EntoInstanceId resultId FROM FundoCore.Element WHERE FederationGuid = ?";
  }
}
