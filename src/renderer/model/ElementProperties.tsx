import { useEffect, useState } from "react";
import { reportFailure } from "#renderer/logging/reportFailure.ts";
import { text } from "#renderer/texts.ts";
import type { ElementSummary, ModelContents, PropertyGroup, PropertyText } from "./ModelContents.ts";

export interface ElementPropertiesProps {
  readonly contents: ModelContents;
  readonly element: ElementSummary | undefined;
  /** How many elements are selected. */
  readonly count: number;
}

interface Answer {
  readonly element: ElementSummary;
  readonly groups?: readonly PropertyGroup[];
  readonly failure?: string;
}

/** What the schemas tell of the selected element. Until the next one is read, the one before stays. */
export function ElementProperties({ contents, element, count }: ElementPropertiesProps) {
  const [answer, setAnswer] = useState<Answer>();
  useEffect(() => {
    if (!element) return;
    let isWanted = true;
    const show = (result: Omit<Answer, "element">) => isWanted && setAnswer({ element, ...result });
    contents.readProperties(element.id).then(
      (groups) => show({ groups }),
      (error: unknown) => show({ failure: reportFailure(error) }),
    );
    return () => {
      isWanted = false;
    };
  }, [contents, element]);

  if (!answer || !element)
    return (
      <section className="properties" aria-label={text("properties.title")}>
        <p className="hint">{text("properties.hint")}</p>
      </section>
    );
  const { groups = [], failure } = answer;
  return (
    <section className="properties" aria-labelledby="element-title" aria-busy={answer.element.id !== element.id}>
      <header>
        <h2 id="element-title">{answer.element.name}</h2>
        <p>{answer.element.className}</p>
        {count > 1 && <p>{text("properties.selected", { count })}</p>}
      </header>
      {failure !== undefined && <p role="alert">{text("properties.failed", { reason: failure })}</p>}
      <div className="scroller">
        <div className="groups">
          {groups.map(({ label, properties }) => (
            <section key={label ?? ""} aria-label={label ?? answer.element.className}>
              {label !== undefined && <h3>{label}</h3>}
              <PropertyList properties={properties} />
            </section>
          ))}
        </div>
      </div>
    </section>
  );
}

function PropertyList({ properties }: { readonly properties: readonly PropertyText[] }) {
  return (
    <dl>
      {properties.map(({ name, label, value }) => (
        <div key={name}>
          <dt>{label}</dt>
          <dd>{typeof value === "string" ? value : <PropertyList properties={value} />}</dd>
        </div>
      ))}
    </dl>
  );
}
