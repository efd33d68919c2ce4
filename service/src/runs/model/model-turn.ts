import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Said } from '../turn.ts';

/** What a model needs to know beside the turn that it answers. */
export interface ModelTurn {
  /** That of the model. */
  name: string;
  /** What came along with the question, as text. */
  context: string;
  language: LanguageCode;
  /** The answer without a model, which nobody has begun yet. */
  rules: AsyncGenerator<Said>;
}
