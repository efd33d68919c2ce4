import i18next from 'i18next';

type Label =
  'documentGenerate' | 'documentReview' | 'comparisonReference' | 'comparisonTarget' | 'dataProcess';

const label = (name: Label) => i18next.t(`chat:quickActionTemplate.${name}`);

/** The text with which a quick action fills the question field. Users replace each "@" with a document. */
const templates: Record<number, () => string> = {
  1: () => `${label('documentGenerate')}: @\n\n`,
  2: () => `${label('documentReview')}: @\n\n`,
  3: () => `${label('comparisonReference')}: @\n${label('comparisonTarget')}: \n\n`,
  4: () => `${label('dataProcess')}: @\n\n`,
};

export function quickActionTemplateText(id: number): string {
  return templates[id]?.() ?? '\n';
}
