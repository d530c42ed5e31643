import { type CSSProperties, useState } from "react";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { EditorContainer } from "#ui/property/edit/legacy/EditorContainer.tsx";
import { getLabelText } from "./getLabel.tsx";
import type { TreeModelNode } from "./model/TreeModel.ts";

export interface TreeNodeEditorProps {
  readonly node: TreeModelNode;
  readonly onCommit: (node: TreeModelNode, newValue: string) => void;
  readonly onCancel: () => void;
  /** Keeps the edit open when the focus leaves. */
  readonly ignoreEditorBlur?: boolean;
  readonly style?: CSSProperties;
}

/** Edits the label of a node. */
export function TreeNodeEditor({ node, onCommit, onCancel, ignoreEditorBlur, style }: TreeNodeEditorProps) {
  // What others change meanwhile doesn't take away what was typed.
  const [record] = useState(() => PropertyRecord.fromString(getLabelText(node), "label"));
  return (
    <EditorContainer
      propertyRecord={record}
      title={node.label.description}
      onCommit={({ newValue }) => onCommit(node, isPrimitiveValue(newValue) ? String(newValue.value ?? "") : "")}
      onCancel={onCancel}
      ignoreEditorBlur={ignoreEditorBlur}
      setFocus
      style={style}
    />
  );
}
