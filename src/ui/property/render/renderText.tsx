import { Fragment, type ReactNode, useMemo } from "react";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { LinkElementsInfo } from "#frontend/property/PropertyRecord.ts";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { matchLinks } from "#ui/property/text/matchLinks.ts";

type Highlight = (text: string) => ReactNode;

/** Opens links in the browser, without a handler. Only a text that is one link is one. */
export const DEFAULT_LINKS_HANDLER: LinkElementsInfo = { onClick: () => {} };
/** Like `DEFAULT_LINKS_HANDLER`, but also finds links within a text. */
export const URI_PROPERTY_LINK_HANDLER: LinkElementsInfo = {
  onClick: () => {},
  matcher: (text) => matchLinks(text).map(({ index, lastIndex }) => ({ start: index, end: lastIndex })),
};

/** Returns the pieces of a text: what the matcher finds are links, or else the whole text may be one. */
export function renderText(text: string, links: LinkElementsInfo, highlight: Highlight = splitLongWords): ReactNode {
  // Most texts have no link: they need no component of their own.
  const renderTag = (part: string) =>
    getTagHref(part) === undefined ? highlight(part) : <Tag text={part} links={links} highlight={highlight} />;
  if (!links.matcher) return renderTag(text);
  const matches = links.matcher(text);
  if (matches.length === 0) return highlight(text);
  const pieces: ReactNode[] = [];
  let position = 0;
  const addPlain = (end: number) => {
    if (end > position) pieces.push(<Fragment key={position}>{highlight(text.slice(position, end))}</Fragment>);
  };
  for (const { start, end } of matches.toSorted((first, second) => first.start - second.start)) {
    if (start < position)
      throw new CorvaneError(CorvaneStatus.ERROR, "renderText: matcher returned overlapping matches");
    addPlain(start);
    pieces.push(<Fragment key={start}>{renderTag(text.slice(start, end))}</Fragment>);
    position = end;
  }
  addPlain(text.length);
  return pieces;
}

export interface TagProps {
  readonly text: string;
  readonly links: LinkElementsInfo;
  readonly highlight?: Highlight;
}

/** A piece of a text, which leads somewhere when it is the address of something. */
export function Tag({ text, links, highlight }: TagProps) {
  const content = (highlight ?? splitLongWords)(text);
  const href = useTagHref(text);
  if (href === undefined) return content;
  return (
    <Anchor
      href={href}
      target="_blank"
      rel="noreferrer"
      onClick={(event) => {
        // The row around would take it for its own.
        event.stopPropagation();
        links.onClick(text);
      }}
    >
      {content}
    </Anchor>
  );
}

/** Others could run code in the page, or reach into the machine. */
const allowedSchemas: readonly string[] = ["http:", "https:", "mailto:", "ftp:", "qd:"];

/** Returns the address that a text is; nothing for any other text. */
export function useTagHref(text: string): string | undefined {
  return useMemo(() => getTagHref(text), [text]);
}

function getTagHref(text: string): string | undefined {
  const [link, ...others] = matchLinks(text);
  if (!link || others.length > 0 || link.index !== 0 || link.lastIndex !== text.length) return undefined;
  if (!allowedSchemas.includes(link.schema)) return undefined;
  return link.schema === "qd:" ? link.url.replaceAll(/qd:(?:\/\/|\\\\)/gi, "qd:") : link.url;
}
