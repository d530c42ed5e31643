// Finds the file that decides something, from what people say of it: `npm run where -- labels overlap in a drawing`.
// Lists the lines of the guides, and the files, that share the most telling words with it.
import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { posix } from "node:path";

/** How many places are listed. */
const most = 20;
/** What a word counts that is only in a file's names and comments, not in a guide or in the file's summary. */
const codeWeight = 0.5;
/** What a word counts that only means about the same. */
const alikeWeight = 0.6;
/** How many times more a line of a guide counts: these are written for this search. */
const guideWeight = 1.15;
/** How many times more a place counts in what people see on the screen: most ask for that. */
const seenWeight = 1.05;
/** How many times more a place counts that names a style sheet, where people ask how something looks. */
const looksWeight = 1.2;
/** How many times more a file counts that shows the request on the screen, word by word. */
const shownWeight = 3;
/** Words that find each other. */
const alike = `
  app extension plugin, begin first start, big large size small tiny, biggest largest max maximum, blocky jagged
  blurry coarse fuzzy grainy sharp, break broken, center centre, choose pick select, clear delete deselect remove unselect
  clip crop cut section, cloud scan, color colour, crash error fail, credentials password, delay long wait, dimension measure
  disappear gone lost missing vanish, draw drawn drew, fast quick slow speed, forget remember, freeze froze frozen, gray grey
  altitude elevation height, hint hover tooltip, image photo picture screenshot, location place position, login sign
  annotation drawing markup redline, map terrain, marker pin, message notification popup toast, meter metre
  minimum smallest, again retry, orbit rotate spin turn, options preferences settings, appear display show shown visible
  narrow thick thin wide width, height high low tall, gap margin padding space spacing, corner radius round rounded
  border frame outline ring, arrow chevron triangle, child nested sub, badge chip tag, cramped crowded dense tight
  default initial, illustration picture thumbnail, spinner wheel, appearance look style`
  .trim()
  .split(/,|\n/)
  .map((words) => words.trim().split(" ").map(toStem));
const fillers = new Set(
  `a about after all an and are as at be but by can cant do does dont for from get has have how i if in into is isnt it its
  im ive me my no not of on or our really should so some than that the their them then there they this to too two us very
  was we what when where which while who why will with wont would you`.split(/\s+/),
);
/** What style sheets set. */
const looks = toWords(
  "align animation background bold border colour corner font gap grey height margin opacity padding shadow tint width",
);

/**
 * @typedef {object} Place
 * @property {string} text
 * @property {readonly string[]} paths The files that the text names.
 * @property {ReadonlySet<string>} words
 * @property {ReadonlySet<string>} codeWords
 * @property {string} [shown] For files: what people read on the screen, a text a line, in small letters.
 */

const request = process.argv.slice(2).join(" ");
if (toWords(request).size === 0) {
  console.error("Say what you look for, in your own words: npm run where -- labels overlap in a drawing");
  process.exit(1);
}
const files = execFileSync("git", ["ls-files"], { encoding: "utf8", maxBuffer: 2 ** 26 }).split("\n");
/** The texts that people read on the screen, by their keys. */
const texts = new Map(
  files
    .filter((file) => file.startsWith("locales/en/"))
    .flatMap((file) => listTexts(JSON.parse(readFileSync(file, "utf8")))),
);
const code = new Map(
  files
    .filter(
      (file) =>
        /^(src|scripts|apps)\/.*\.(tsx?|js|sh)$/.test(file) && !/\.(test|bench)\.|\/testing\/|where\.js/.test(file),
    )
    .map((file) => [file, readCode(file)]),
);
const guides = files.filter((file) => /(^|\/)README\.md$|^ARCHITECTURE\.md$/.test(file));
const places = [...guides.flatMap(readGuide), ...code.values()];
console.log(findPlaces(request).join("\n") || "Nothing found: try other words.");

/** @param {string} request */
function findPlaces(request) {
  const phrase = request.trim().toLowerCase();
  // Many texts hold a single word: it has to be the whole text.
  const quote = phrase.includes(" ") ? phrase : `\n${phrase}\n`;
  // "scroll bar" also finds "scrollbar".
  const pairs = request.replace(/([^\s-]+)[\s-]+(?=([^\s-]+))/g, "$1$2 ");
  const asked = [...toWords(`${request} ${pairs}`)].map((word) => {
    const count = places.filter(({ words, codeWords }) => words.has(word) || codeWords.has(word)).length;
    const others = alike.flatMap((words) => (words.includes(word) ? words : []));
    // The rarer a word, the more it tells.
    return { word, others, value: Math.log((places.length + 1) / (count + 1)) };
  });
  const asksForLooks = asked.some(({ word, others }) => [word, ...others].some((each) => looks.has(each)));
  const found = places
    .map((place) => {
      const weigh = (/** @type {string} */ word) =>
        place.words.has(word) ? 1 : place.codeWords.has(word) ? codeWeight : 0;
      const shared = asked
        .map(
          ({ word, others, value }) =>
            value * Math.max(weigh(word), ...others.map((other) => alikeWeight * weigh(other))),
        )
        .reduce((sum, value) => sum + value, 0);
      const weight = place.shown === undefined ? guideWeight : place.shown.includes(quote) ? shownWeight : 1;
      const seen = /^src\/(features|frontend|product|shell|ui)\b/.test(place.text) ? seenWeight : 1;
      const styled = asksForLooks && place.paths.some((path) => path.endsWith(".css")) ? looksWeight : 1;
      // In a long line, a word tells a little less.
      return { ...place, score: (shared * weight * seen * styled) / Math.log(50 + place.words.size) };
    })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score);
  /** @type {Set<string>} */
  const named = new Set();
  return found
    .filter(({ paths, shown }) => {
      const isNew = paths.some((path) => !named.has(path));
      // A guide may say more of a file than its own comment does.
      if (shown === undefined) for (const path of paths) named.add(path);
      return isNew;
    })
    .slice(0, most)
    .map(({ text }) => text);
}

/**
 * Returns the lines of lists and tables that name a file or folder.
 * @param {string} guide
 * @returns {Place[]}
 */
function readGuide(guide) {
  const folder = posix.dirname(guide);
  const lines = readFileSync(guide, "utf8").match(/^(- (?!\*\*)|\| ).*`.*$/gm) ?? [];
  return lines.map((line) => {
    const paths = [...line.matchAll(/`([^`]+)`/g)].map(([, name]) => posix.join(folder, name));
    return {
      text: `${folder}: ${line.replace(/^[-|] /, "").replace(/ {2,}/g, " ")}`,
      paths,
      words: toWords(line),
      codeWords: new Set(paths.flatMap((path) => [...(code.get(path)?.codeWords ?? [])])),
    };
  });
}

/**
 * @param {string} file
 * @returns {Place}
 */
function readCode(file) {
  const text = readFileSync(file, "utf8");
  const comments = text.match(/\/\*\*[\s\S]*?\*\/|^\s*(\/\/|#).*$/gm) ?? [];
  const names = text.match(/(?<=\b(const|function|class|readonly|static|get|set) )\w+/g) ?? [];
  const shown =
    `\n${[...text.matchAll(/"(?:\w+:)?([\w.]+)"/g)].map(([, key]) => texts.get(key) ?? "").join("\n")}\n`.toLowerCase();
  const summary = (comments[0] ?? "").replace(/^[\s/*#]+|\*\/$/gm, "").replace(/\s+/g, " ");
  return {
    text: `${file}: ${summary.slice(0, 150)}`,
    paths: [file],
    words: toWords(`${file} ${summary}`),
    codeWords: toWords([...comments, ...names, shown].join(" ")),
    shown,
  };
}

/**
 * @param {string | object} texts
 * @param {string} [key]
 * @returns {[string, string][]}
 */
function listTexts(texts, key) {
  if (typeof texts === "string") return [[key ?? "", texts]];
  return Object.entries(texts).flatMap(([name, inner]) => listTexts(inner, key ? `${key}.${name}` : name));
}

/** @param {string} text */
function toWords(text) {
  const words =
    text
      .replace(/(?<=[a-z])(?=[A-Z])/g, " ")
      .replace(/['’]/g, "")
      .toLowerCase()
      .match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  return new Set(words.filter((word) => !fillers.has(word)).map(toStem));
}

/**
 * Takes endings off, so that "deleting" finds "deleted" and "categories" "category".
 * @param {string} word
 */
function toStem(word) {
  const stem = word.replace(/(?<=^\w{3,}?)(at(e[ds]?|ing|ors?)|ings?|ations?|ed|en|ers?|e?s|i?e|l?y|i)+$/, "");
  return stem.replace(/([^aeiou])\1$/, "$1");
}
