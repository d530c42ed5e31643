/** Remembers the latest results of a request by its arguments. A failed one is sent again. */
export class MemoizedRequests<Args extends readonly unknown[], Answer> {
  private readonly request: (...args: Args) => Promise<Answer>;
  private readonly maxKept: number;
  private readonly getKey: (...args: Args) => unknown;
  private readonly answers = new Map<string, Promise<Answer>>();

  /** Requests with the same key, as JSON, have the same answer. */
  constructor(
    request: (...args: Args) => Promise<Answer>,
    maxKept = 10,
    getKey: (...args: Args) => unknown = (...args) => args,
  ) {
    this.request = request;
    this.maxKept = maxKept;
    this.getKey = getKey;
  }

  get(...args: Args): Promise<Answer> {
    const key = JSON.stringify(this.getKey(...args));
    const known = this.answers.get(key);
    if (known) return known;
    const answer = this.request(...args);
    this.answers.set(key, answer);
    const [oldest] = this.answers.keys();
    if (this.answers.size > this.maxKept) this.answers.delete(oldest);
    answer.catch(() => {
      if (this.answers.get(key) === answer) this.answers.delete(key);
    });
    return answer;
  }

  clear(): void {
    this.answers.clear();
  }
}
