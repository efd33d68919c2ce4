/** The name of a column that is counted from 1: A, Z, AA. */
export function columnLetters(column: number): string {
  let letters = '';
  for (let rest = Math.max(1, column); rest > 0; rest = Math.floor((rest - 1) / 26)) {
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  }
  return letters;
}
