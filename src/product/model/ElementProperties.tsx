/*
 * Reads the properties of the selected element and shows them in groups, or the reason why they
 * couldn't be read. Each answer is kept together with its element, so name, class and values on
 * the page belong to each other even while the next element is being read. `aria-busy` tells that
 * the answer shown isn't yet the one for the current selection.
 */
import { useEffect, useState } from "react";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { SvgChevronRight } from "#ui/kit/icons/icons.tsx";
import type { ElementSummary, ModelContents, PropertyGroup, PropertyText } from "./ModelContents.ts";

export interface ElementPropertiesProps {
  readonly contents: ModelContents;
  readonly element: ElementSummary | undefined;
  /** How many elements are selected. */
  readonly count: number;
}

/**
 * Has either groups or a failure. Neither is there before the first answer, when only the
 * element's name and class are shown.
 */
interface Answer {
  readonly element: ElementSummary;
  readonly groups?: readonly PropertyGroup[];
  readonly failure?: string;
}

/** What the schemas tell of the selected element. Until the next one is read, the one before stays; the first has its name. */
export function ElementProperties({ contents, element, count }: ElementPropertiesProps) {
  const [answer, setAnswer] = useState<Answer>();
  useEffect(() => {
    if (!element) return;
    // Belongs to one run of the effect. If A is left for B and A's answer comes last, the cleanup
    // has already set A's flag to false, so it can't replace B's.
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

  // The last answer stays in the state behind the hint and shows again, as busy, until the next
  // element is read.
  if (!element) return <p className="hint">{text("properties.hint")}</p>;
  const { element: shown, groups = [], failure } = answer ?? { element };
  return (
    <section className="properties" aria-label={shown.name} aria-busy={answer?.element.id !== element.id}>
      <header>
        <h3>{shown.name}</h3>
        <p>{shown.className}</p>
        {count > 1 && <p>{text("properties.selected", { count })}</p>}
      </header>
      {failure !== undefined && <p role="alert">{text("properties.failed", { reason: failure })}</p>}
      <div className="scroller">
        {groups.map(({ label, properties }) =>
          label === undefined ? (
            <PropertyList key="" properties={properties} />
          ) : (
            <details key={label} open>
              <summary>
                <SvgChevronRight />
                {label}
              </summary>
              <PropertyList properties={properties} />
            </details>
          ),
        )}
      </div>
    </section>
  );
}

/**
 * Calls itself for a value that is a list of properties, so structures nest to any depth. The
 * `name` is the key of a row and must be unique within its list; labels may repeat.
 */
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
