/*
 * Draws a workflow as an ordered list with one item for each step. A step's own attributes go to
 * the list item and those in `contentProps` to the span around its title, while a description
 * wraps the whole item in a tooltip.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Tooltip } from "#ui/kit/overlay/Tooltip.tsx";
import "./WorkflowDiagram.css";

/** The steps of a workflow, one after the other. */
export function WorkflowDiagram({ className, ...attributes }: ComponentPropsWithRef<"ol">) {
  return <ol {...attributes} className={joinClasses("dxu-workflow-diagram", className)} />;
}

/**
 * The `title` attribute of a list item is a plain string, so it is taken out before the name is
 * used again for a node.
 */
export interface WorkflowDiagramStepProps extends Omit<ComponentPropsWithRef<"li">, "title"> {
  readonly title: ReactNode;
  /** Shown as a tooltip. */
  readonly description?: ReactNode;
  readonly contentProps?: ComponentPropsWithRef<"span">;
}

export function WorkflowDiagramStep({
  title,
  description,
  contentProps,
  className,
  ...attributes
}: WorkflowDiagramStepProps) {
  const step = (
    <li {...attributes} className={joinClasses("dxu-workflow-diagram-step", className)}>
      <span {...contentProps} className={joinClasses("dxu-workflow-diagram-content", contentProps?.className)}>
        {title}
      </span>
    </li>
  );
  // An empty string counts as no description, and the bare item is returned.
  return description ? <Tooltip content={description}>{step}</Tooltip> : step;
}
