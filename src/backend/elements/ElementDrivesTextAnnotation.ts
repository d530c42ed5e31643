import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import type { FieldRun } from "#common/text/FieldRun.ts";
import { type TextBlock, traverseTextBlockComponent } from "#common/text/TextBlock.ts";
import type { TextBlockComponent } from "#common/text/TextBlockComponent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { ITextAnnotation, TextBlockAndId } from "./ITextAnnotation.ts";
import { ElementDrivesElement } from "./Relationship.ts";
import type { VarnixElementCloneContext } from "./VarnixElementCloneContext.ts";

/** An element has a property that fields of an annotation show. */
export class ElementDrivesTextAnnotation extends ElementDrivesElement {
  static override readonly className: string = "ElementDrivesTextAnnotation";

  /** Whose property a piece of text shows; `undefined` for anything that isn't a field, or has lost its element. */
  static hostOf(component: TextBlockComponent): Id64String | undefined {
    if (component.type !== "field") return undefined;
    const { elementId } = (component as FieldRun).propertyHost;
    return Id64.isValidId64(elementId) ? elementId : undefined;
  }

  /** Notifies an annotation of changes to the elements that its fields show, and to no others. */
  static updateFieldDependencies(varnix: VarnixDb, annotationId: Id64String, textBlocks: readonly TextBlock[]): void {
    const hosts = new Set<Id64String>();
    for (const textBlock of textBlocks)
      for (const { child } of traverseTextBlockComponent(textBlock)) {
        const host = this.hostOf(child);
        if (host !== undefined && varnix.elements.tryGetElementProps(host)) hosts.add(host);
      }
    const sql = `SELECT EntoInstanceId, SourceEntoInstanceId FROM ${this.classFullName.replace(":", ".")} WHERE TargetEntoInstanceId=:id`;
    const links = varnix.withQueryReader(
      sql,
      (reader) => Array.from(reader, ([id, source]) => [String(id), String(source)] as const),
      new QueryBinder().bindId("id", annotationId),
    );
    const { classFullName } = this;
    const { nativeDb } = varnix;
    for (const [id, sourceId] of links) if (!hosts.delete(sourceId)) nativeDb.relationships.delete(id);
    for (const sourceId of hosts) nativeDb.relationships.insert({ classFullName, sourceId, targetId: annotationId });
  }

  /** Makes the fields of a copy show the copies of their elements. */
  static remapFields(clone: ITextAnnotation, context: VarnixElementCloneContext): void {
    if (!context.isBetweenVarnixs) return;
    const changed: TextBlockAndId[] = [];
    for (const block of clone.getTextBlocks()) {
      let hasFields = false;
      for (const { child } of traverseTextBlockComponent(block.textBlock)) {
        if (child.type !== "field") continue;
        const field = child as FieldRun;
        const elementId = context.findTargetElementId(field.propertyHost.elementId);
        field.propertyHost = { ...field.propertyHost, elementId };
        hasFields = true;
      }
      if (hasFields) changed.push(block);
    }
    if (changed.length > 0) clone.updateTextBlocks(changed);
  }
}
