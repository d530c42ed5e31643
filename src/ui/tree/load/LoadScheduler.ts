import { Observable, type Subscription } from "rxjs";

/** Runs a few streams at a time. The others wait in order until one of them ends, or their subscribers go. */
export class LoadScheduler {
  private readonly maxRunning: number;
  private numRunning = 0;
  private readonly waiting = new Set<() => void>();

  constructor(maxRunning: number) {
    this.maxRunning = maxRunning;
  }

  schedule<T>(source: Observable<T>): Observable<T> {
    return new Observable<T>((subscriber) => {
      let subscription: Subscription | undefined;
      const start = () => {
        this.waiting.delete(start);
        this.numRunning++;
        subscription = source.subscribe(subscriber);
        subscription.add(() => {
          this.numRunning--;
          this.startNext();
        });
      };
      this.waiting.add(start);
      this.startNext();
      return () => {
        this.waiting.delete(start);
        subscription?.unsubscribe();
      };
    });
  }

  private startNext(): void {
    const [next] = this.waiting;
    if (next && this.numRunning < this.maxRunning) next();
  }
}
