/*
 * Shows a hint for an empty model and takes it away at the first geometry change that the listener
 * hears.
 */
import { useContext, useEffect, useState } from "react";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { text } from "#product/texts.ts";
import { OpenModelContext } from "./OpenModelContext.ts";
import "./EmptyModelHint.css";

/** Says that the open model has nothing to see, until something is put into it. */
export function EmptyModelHint() {
  const contents = useContext(OpenModelContext);
  const connection = contents?.connection;
  // Holds the connection instead of a flag: once another model is open, the comparison below fails
  // by itself, with nothing to reset.
  const [filled, setFilled] = useState<BriefcaseConnection>();
  useEffect(() => {
    if (!(connection instanceof BriefcaseConnection)) return undefined;
    return connection.txns.onModelGeometryChanged.addListener(() => setFilled(connection));
  }, [connection]);
  // Without the check of `filled`, two undefined values would count as equal and hide the hint.
  if (!contents?.isEmpty || (filled && filled === connection)) return null;
  return (
    <p role="status" className="empty-model hint">
      {text("empty")}
    </p>
  );
}
