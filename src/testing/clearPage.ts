import { afterEach } from "vitest";
import { cleanup } from "vitest-browser-react/pure";

// The tests of a file share one page: what one has drawn would be found by the next.
afterEach(cleanup);
