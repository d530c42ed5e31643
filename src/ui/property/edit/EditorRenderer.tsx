/*
 * Asks `useEditor` for the component that suits the metadata and value, draws it with the editor
 * props unchanged, and puts the status message after it. A plain string becomes a negative alert,
 * while any other node is drawn as given.
 */
import type { ReactNode } from "react";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import type { EditorProps } from "./EditorSpec.ts";
import { useEditor } from "./useEditor.ts";
import "./editors.css";

export interface EditorRendererProps extends EditorProps {
  /** What is wrong with the value. */
  readonly statusMessage?: ReactNode;
}

/** Draws the editor that fits a value best. */
export function EditorRenderer({ statusMessage, ...props }: EditorRendererProps) {
  const Editor = useEditor(props.metadata, props.value);
  return (
    <>
      <Editor {...props} />
      {typeof statusMessage === "string" ? (
        <StatusMessage status="negative" role="alert">
          {statusMessage}
        </StatusMessage>
      ) : (
        statusMessage
      )}
    </>
  );
}
