/*
 * Turns the properties of a text annotation into geometry entries. The text is first laid out with
 * its resolved styles, then appended to a builder at the scale of the model it stands in, and the
 * builder's entries are returned. Elements are only read here; storing the result is left to the
 * caller.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Drawing } from "#backend/elements/Document.ts";
import type { ElementGeometryBuilderParams } from "#common/element/GeometryStreamProps.ts";
import type { Placement2dProps } from "#common/element/Placement2d.ts";
import type { Placement3dProps } from "#common/element/Placement3d.ts";
import { ElementGeometry } from "#common/stream/ElementGeometry.ts";
import { TextAnnotation, type TextAnnotationProps } from "#common/text/TextAnnotation.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { appendTextAnnotationGeometry } from "./appendTextAnnotationGeometry.ts";
import { layoutTextBlock } from "./TextBlockLayout.ts";
import { TextStyleResolver } from "./TextStyleResolver.ts";

/** The geometry of a text annotation: its letters, its frame and its leaders. */
export function getElementGeometryBuilderParams(
  varnix: VarnixDb,
  modelId: Id64String,
  categoryId: Id64String,
  _placement: Placement2dProps | Placement3dProps | undefined,
  annotationProps: TextAnnotationProps | undefined,
  textStyleId: Id64String = "",
  _subCategory?: Id64String,
): ElementGeometryBuilderParams {
  const { textBlock } = TextAnnotation.fromJSON(annotationProps);
  // One resolver serves both the layout and the drawing, so that text is drawn in the styles it
  // was measured with.
  const textStyleResolver = new TextStyleResolver({ textBlock, textStyleId, varnix });
  const layout = layoutTextBlock({ varnix, textBlock, textStyleResolver });
  // A model has the id of the element that it details. Text on drawings is as large as on paper.
  const modeled = varnix.elements.getElement(modelId);
  // On a drawing with a scale factor of 50 the text is appended at 50; in any other model, or
  // without a factor, at 1. The layout itself doesn't receive this factor.
  const scaleFactor = modeled instanceof Drawing ? (modeled.scaleFactor ?? 1) : 1;
  const builder = new ElementGeometry.Builder();
  appendTextAnnotationGeometry({
    layout,
    textStyleResolver,
    scaleFactor,
    annotationProps: annotationProps ?? {},
    builder,
    categoryId,
  });
  // The entries are read only after the text has been appended, since that call fills the builder.
  return { entryArray: builder.entries };
}
