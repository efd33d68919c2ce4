import { z } from 'zod';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { AnswerNeeds } from '../../answer-needs.ts';
import type { Turn } from '../../turn.ts';
import type { AnswerWriter } from '../answer-writer.ts';
import type { ShownPassages } from '../prompt/shown-passages.ts';
import type { KnownWork, Work } from './known-work.ts';

export interface Tool {
  description: string;
  input: z.ZodObject;
  /** The input has been checked. */
  run(input: never): Work;
  /** The user has to say something first. */
  endsAnswer?: true;
}

/** What the tools of one answer have in common. */
export interface ToolNeeds {
  needs: AnswerNeeds;
  turn: Turn;
  language: LanguageCode;
  passages: ShownPassages;
  writer: AnswerWriter;
  known: KnownWork;
  signal: AbortSignal;
}

export function tool<Shape extends z.ZodRawShape>(
  description: string,
  shape: Shape,
  run: (input: z.output<z.ZodObject<Shape>>) => Work,
): Tool {
  return { description, input: z.object(shape), run };
}
