/** What is told of a calculation, ready for markdown. */
export interface Said {
  value: string;
  column: string;
  /** How many rows went into it, and which: '' for all. */
  rows: string;
  which: string;
  winner: string;
  /** Which of the highest or lowest it is, from 1. */
  place?: number;
}

const koreanPlaces = ['', '가장', '두 번째로', '세 번째로', '네 번째로'];
const englishPlaces = ['', '', 'second ', 'third ', 'fourth '];
const inKorean = (place = 1) => koreanPlaces[place] ?? `${place}번째로`;
const inEnglish = (place = 1) => englishPlaces[place] ?? `${place}th `;

export const sentences = {
  ko: {
    which: (conditions: string[]) => `${conditions.map((value) => `'${value}'`).join(', ')}에 해당하는 `,
    average: ({ which, rows, column, value }: Said) =>
      `${which}${rows}개 행의 '${column}' 평균은 **${value}**입니다.`,
    sum: ({ which, rows, column, value }: Said) =>
      `${which}${rows}개 행의 '${column}' 합계는 **${value}**입니다.`,
    most: ({ which, rows, column, winner, value, place }: Said) =>
      `${which}${rows}개 행 가운데 '${column}' 값이 ${inKorean(place)} 큰 것은 **${winner}**(${value})입니다.`,
    least: ({ which, rows, column, winner, value, place }: Said) =>
      `${which}${rows}개 행 가운데 '${column}' 값이 ${inKorean(place)} 작은 것은 **${winner}**(${value})입니다.`,
    count: ({ which, value }: Said) => `${which}행은 **${value}**개입니다.`,
    group: ({ winner, column, value, rows }: Said) =>
      `**${winner}**입니다: ${rows}개 행${column && `의 '${column}' 합계가 ${value}`}입니다.`,
  },
  en: {
    which: (conditions: string[]) => ` with ${conditions.map((value) => `“${value}”`).join(' and ')}`,
    average: ({ which, rows, column, value }: Said) =>
      `The average of “${column}” in ${rows} rows${which} is **${value}**.`,
    sum: ({ which, rows, column, value }: Said) =>
      `“${column}” adds up to **${value}** in ${rows} rows${which}.`,
    most: ({ which, rows, column, winner, value, place }: Said) =>
      `**${winner}** has the ${inEnglish(place)}highest “${column}” of ${rows} rows${which}: ${value}.`,
    least: ({ which, rows, column, winner, value, place }: Said) =>
      `**${winner}** has the ${inEnglish(place)}lowest “${column}” of ${rows} rows${which}: ${value}.`,
    count: ({ which, value }: Said) =>
      value === '1' ? `There is **1** row${which}.` : `There are **${value}** rows${which}.`,
    group: ({ winner, column, value, rows }: Said) =>
      `It is **${winner}**, with ${rows} rows${column && ` in which “${column}” adds up to ${value}`}.`,
  },
};
