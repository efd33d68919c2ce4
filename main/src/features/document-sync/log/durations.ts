import { roundTo } from './values.ts';

export class Durations {
  longest = 0;
  sum = 0;

  add(milliseconds: number): void {
    this.sum += milliseconds;
    this.longest = Math.max(this.longest, milliseconds);
  }

  average(count: number): number {
    return count > 0 ? roundTo(this.sum / count) : 0;
  }
}
