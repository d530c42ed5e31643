import { afterEach } from "vitest";
import { cleanup } from "vitest-browser-react/pure";

// Test files share one page: what one has drawn would be found by the next.
afterEach(cleanup);
