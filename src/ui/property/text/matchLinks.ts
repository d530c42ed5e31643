import { LinkifyIt } from "linkify-it";

/** A link in a text. */
export interface LinkMatch {
  /** Such as "http:"; empty when the text has none. */
  readonly schema: string;
  readonly index: number;
  /** Behind the last character. */
  readonly lastIndex: number;
  readonly text: string;
  /** The address that the link leads to. */
  readonly url: string;
}

/** Finds the links in a text: of the web, of mail, and of document management ("qd:"). */
export function matchLinks(text: string): readonly LinkMatch[] {
  // Hardly any value has a link, and the search for one costs more than drawing the text.
  if (!/:|\/\/|@|www\./i.test(text)) return [];
  matcher ??= createMatcher();
  return matcher.match(text) ?? [];
}

let matcher: LinkifyIt | undefined;

function createMatcher(): LinkifyIt {
  const links = new LinkifyIt();
  // The patterns of the matcher have no name of their own in the expression.
  const host = links.re.get_url_host_port().source;
  const segment = String.raw`[-\w.~!$&'()*+,;=@%{}]+`;
  const documentPath = new RegExp(String.raw`(?://|\\\\)(?:${host}):(?:${segment}/)+(?:${segment})?`, "iy");
  const webPath = new RegExp(`${links.re.get_auth().source}${host}${links.re.get_path().source}`, "iy");
  const measure = (pattern: RegExp) => (text: string, position: number) => {
    pattern.lastIndex = position;
    return pattern.exec(text)?.[0].length ?? 0;
  };
  links.add("qd:", { validate: measure(documentPath), normalize: () => {} });
  links.add("www.", {
    validate: measure(webPath),
    normalize: (match) => {
      match.schema = "http:";
      match.url = `http://${match.url}`;
    },
  });
  return links;
}
