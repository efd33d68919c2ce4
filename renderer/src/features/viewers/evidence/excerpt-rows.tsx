import type { RowsExcerpt } from '#shared/service-api/evidence.ts';
import { columnLetters } from '../excel/kit/column-letters.ts';
import styles from './excerpt-view.module.css';

const number = /^[-+(]?\p{Sc}?\s?\d[\d.,\s]*\)?\s?[%\p{Sc}]?$/u;

/** Rows of a sheet under its own letters and numbers. */
export function ExcerptRows({ rows, first, cited }: RowsExcerpt) {
  const columns = rows.reduce((most, { length }) => Math.max(most, length), 1);
  const letters = Array.from({ length: columns }, (_, i) => columnLetters(i + 1));
  return (
    <table>
      <thead>
        <tr>
          <th />
          {letters.map((letter) => (
            <th key={letter} scope="col">
              {letter}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((cells, i) => {
          const row = first + i;
          const isCited = row >= cited.first && row <= cited.last;
          return (
            <tr key={row} data-passage={isCited ? '' : undefined}>
              <th scope="row">{row}</th>
              {letters.map((letter, column) => {
                const text = cells[column] ?? '';
                return (
                  <td key={letter} className={number.test(text) ? styles.number : undefined}>
                    {text}
                  </td>
                );
              })}
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}
