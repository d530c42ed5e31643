import type { CSSProperties, ReactNode } from "react";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { TreeNodePlaceholder } from "#ui/kit/frame/TreeNodeParts.tsx";
import { PropertyContainerType } from "#ui/property/render/PropertyValueRenderer.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { type HighlightableTreeNodeProps, HighlightingEngine } from "./HighlightingEngine.tsx";
import type { TreeModelNode } from "./model/TreeModel.ts";

/** Draws the label of a node. A label that has to be waited for is a grey bar until then. */
export function getLabel(node: TreeModelNode, highlightProps?: HighlightableTreeNodeProps): ReactNode {
  return PropertyValueRendererManager.defaultManager.render(node.label, {
    containerType: PropertyContainerType.Tree,
    style: getStyle(node),
    textHighlighter: highlightProps && ((text) => HighlightingEngine.renderNodeLabel(text, highlightProps)),
    defaultValue: <TreeNodePlaceholder data-testid="node-label-placeholder" level={0} />,
  });
}

/** Selected nodes have the colours of the selection. */
function getStyle({ item: { style }, isSelected }: TreeModelNode): CSSProperties | undefined {
  if (!style) return undefined;
  const colors = isSelected ? undefined : style.colorOverrides;
  return {
    ...(style.isBold && { fontWeight: "bold" }),
    ...(style.isItalic && { fontStyle: "italic" }),
    ...(colors?.color !== undefined && { color: colors.color }),
    ...(colors?.backgroundColor !== undefined && { backgroundColor: colors.backgroundColor }),
  };
}

/** Returns the label as it is written; nothing for one that isn't a plain value. */
export function getLabelText({ label: { value } }: TreeModelNode): string {
  return isPrimitiveValue(value) ? (value.displayValue ?? String(value.value ?? "")) : "";
}
