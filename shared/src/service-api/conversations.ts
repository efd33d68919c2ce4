import { z } from 'zod';
import { Artifact } from './artifacts.ts';
import { CellRange } from './cell-range.ts';
import { FileTarget } from './file-targets.ts';

/** Fractions of the page or image size, from the top left corner. */
export const Region = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });
export type Region = z.infer<typeof Region>;

/** UTF-8 byte offsets into the text that `decodeText` returns; the end is exclusive. */
export const TextRange = z.object({ start_byte: z.number().int(), end_byte: z.number().int() });
export type TextRange = z.infer<typeof TextRange>;

/** How a viewer locates the cited passage. */
export const HighlightStrategy = z.enum(['page_text', 'text_range', 'cell_range', 'image_region']);
export type HighlightStrategy = z.infer<typeof HighlightStrategy>;

/** Where a viewer finds a cited passage. */
export const CitedPlace = z.object({
  /** From 1, in the rendered document. */
  page_number: z.number().int(),
  highlight_quotes: z.array(z.string()),
  highlight_regions: z.array(Region),
  text_ranges: z.array(TextRange).optional(),
  cell_range: CellRange.optional(),
});
export type CitedPlace = z.infer<typeof CitedPlace>;

export const Citation = CitedPlace.extend({
  /** Unique within the conversation. The answer's text refers to it as `[1](cite:<ref_id>)`. */
  ref_id: z.string(),
  chunk_id: z.string(),
  document_id: z.number().int(),
  /** What the document was called. Not every service tells. */
  filename: z.string().optional(),
  highlight_strategy: HighlightStrategy,
  /** All of them where there are several; the citation itself names the first, too. */
  places: z.array(CitedPlace).optional(),
  /** Whether a check of the answer could not confirm what it says there. */
  needs_check: z.boolean().optional(),
});
export type Citation = z.infer<typeof Citation>;

/** A question of the agent to the user. The user's next message is the reply. */
export const AskUser = z.object({
  /** Suggested replies, sent as they are. */
  options: z.array(z.string()),
  /** Whether free text is accepted as well. */
  accepts_text: z.boolean(),
});
export type AskUser = z.infer<typeof AskUser>;

/** The answer of a tool, as JSON. */
export const StoredResponse = z.object({
  id: z.string(),
  /** In UTF-16 code units, as JavaScript counts. */
  length: z.number().int(),
  /** Only its beginning is kept. */
  truncated: z.boolean().optional(),
});
export type StoredResponse = z.infer<typeof StoredResponse>;

/** Pieces are numbered from 0; all of them together are the response. */
export const ResponsePiece = z.object({ text: z.string() });
export type ResponsePiece = z.infer<typeof ResponsePiece>;

/** What is done with an answer beside calling tools: `citing` and `numcheck` look up again what it cites. */
export const AnswerPhase = z.enum([
  'writing',
  'reviewing',
  'revising',
  'scouting',
  'ledger',
  'numcheck',
  'citing',
]);
export type AnswerPhase = z.infer<typeof AnswerPhase>;

/** A step of the agent while it prepares an answer. */
export const Activity = z.object({
  id: z.string(),
  tool: z.string(),
  /** Set for a step that calls no tool; `tool` then says the same. */
  phase: AnswerPhase.optional(),
  status: z.enum(['running', 'completed', 'failed', 'canceled']),
  detail: z.string().optional(),
  /** What it was done for. Calls in a row that name the same step are shown together. */
  step: z.object({ id: z.string(), title: z.string().optional() }).optional(),
  duration_ms: z.number().int().optional(),
  /** What the tool answered, where the service keeps it; read piece by piece. */
  response: StoredResponse.optional(),
});
export type Activity = z.infer<typeof Activity>;

/** Chosen by the client for what its user says: the service takes each only once. */
export const QuestionId = z.uuid();
export type QuestionId = z.infer<typeof QuestionId>;

/** What the user added while the answer was written, which took it into account. */
export const Addition = z.object({
  question_id: QuestionId,
  content: z.string().trim().min(1),
  files: z.array(z.number().int()).optional(),
});
export type Addition = z.infer<typeof Addition>;

const itemsWith = <Status extends string>(...ends: [Status, ...Status[]]) =>
  z.array(z.object({ title: z.string(), status: z.enum(['pending', 'in_progress', 'completed', ...ends]) }));

/** What an answer takes: the steps of one request, or several requests of one message. */
export const Plan = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('steps'), items: itemsWith('blocked') }),
  z.object({ kind: z.literal('tasks'), items: itemsWith('skipped') }),
]);
export type Plan = z.infer<typeof Plan>;

/** Which limit ended an answer early: its time, its number of calls, its length, or the room for what it made. */
export const StopReason = z.enum(['time', 'calls', 'output', 'storage']);
export type StopReason = z.infer<typeof StopReason>;

/** In tokens, as the server of a language model has counted them. */
export const ModelUsage = z.object({
  /** What the model was told last. */
  input_tokens: z.number().int(),
  /** What it has written for the answer so far, thoughts included. */
  output_tokens: z.number().int(),
  /** How much it can hold at once, question and answer together. Not every server tells. */
  context_tokens: z.number().int().positive().optional(),
  /** Whether the model was told less than there was, since that did not fit. */
  is_compacted: z.boolean().optional(),
  measured_at: z.iso.datetime(),
});
export type ModelUsage = z.infer<typeof ModelUsage>;

export const Message = z.object({
  role: z.enum(['user', 'assistant']),
  /** Of a question. */
  question_id: QuestionId.optional(),
  /** Markdown. */
  content: z.string(),
  selected_content: z.string().optional(),
  /** The other parameters of the question, as in its run request. */
  files: z.array(z.number().int()).optional(),
  images: z.array(z.string()).optional(),
  viewed_document: z.number().int().optional(),
  instructions: z.string().optional(),
  canvas_requested: z.boolean().optional(),
  canvas_context: z.record(z.string(), z.unknown()).optional(),
  file_target: FileTarget.optional(),
  search_results: z.array(Citation).optional(),
  artifacts: z.array(Artifact).optional(),
  ask_user: AskUser.optional(),
  additions: z.array(Addition).optional(),
  scheduled_run: z.boolean().optional(),
  /** Whose answer this is: a scheduled run has no question of its own. */
  scheduled_job: z.object({ title: z.string(), prompt: z.string() }).optional(),
  interrupted: z.boolean().optional(),
  /** Why it was interrupted, where a limit was reached. */
  stopped: StopReason.optional(),
  plan: Plan.optional(),
  /** What the user may want to ask next. */
  suggestion: z.string().optional(),
  /** The steps that led to the answer, and their duration. */
  activities: z.array(Activity).optional(),
  usage: ModelUsage.optional(),
  duration_ms: z.number().int().optional(),
});
export type Message = z.infer<typeof Message>;

export const ConversationCanvas = z.object({
  canvas_id: z.number().int(),
  title: z.string(),
  updated_at: z.string(),
});

export const ConversationListing = z.object({
  conversations: z.array(
    z.object({
      id: z.number().int(),
      title: z.string(),
      updated_at: z.string(),
      canvases: z.array(ConversationCanvas),
    }),
  ),
});
export type ConversationListing = z.infer<typeof ConversationListing>;

export const CreateConversationRequest = z.object({ project_id: z.number().int() });
export type CreateConversationRequest = z.infer<typeof CreateConversationRequest>;

export const CreateConversationAnswer = z.object({ id: z.number().int() });
export type CreateConversationAnswer = z.infer<typeof CreateConversationAnswer>;

export const Conversation = z.object({
  id: z.number().int(),
  title: z.string(),
  messages: z.array(Message),
});
export type Conversation = z.infer<typeof Conversation>;

/** How many conversations of the account are answered at the same time, and which. */
export const ChatSlots = z.object({
  limit: z.number().int(),
  conversations: z.array(z.object({ id: z.number().int(), title: z.string(), project_id: z.number().int() })),
});
export type ChatSlots = z.infer<typeof ChatSlots>;

export const RenameConversationRequest = z.object({ title: z.string().trim().min(1).max(100) });
export type RenameConversationRequest = z.infer<typeof RenameConversationRequest>;

/** The new position of a conversation in the list. */
export const MoveConversationRequest = z.object({
  target_id: z.number().int(),
  position: z.enum(['before', 'after']),
});
export type MoveConversationRequest = z.infer<typeof MoveConversationRequest>;

/** How much work goes into an answer, from the least to the most. */
export const AnswerMode = z.enum(['fast', 'standard', 'thorough', 'deep']);
export type AnswerMode = z.infer<typeof AnswerMode>;

export const ModelListing = z.object({
  models: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      /** Missing where the model answers in one way only. */
      answer_modes: z.array(AnswerMode).optional(),
    }),
  ),
});
export type ModelListing = z.infer<typeof ModelListing>;

export const ImageAnswer = z.object({ id: z.string() });
export type ImageAnswer = z.infer<typeof ImageAnswer>;

const TextByLanguage = z.record(z.string(), z.string());

export const QuickAction = z.object({
  id: z.number().int(),
  title: TextByLanguage,
  description: TextByLanguage,
  prompt: TextByLanguage.optional(),
  category: z.string(),
  /** SVG markup. */
  icon: z.string(),
  canvas: z.boolean(),
});
export type QuickAction = z.infer<typeof QuickAction>;

export const QuickActionListing = z.array(QuickAction);
