import type { Message } from './conversations.ts';
import type { RunRequest } from './runs.ts';

/** Creates the message that a conversation stores for a question, with everything needed to ask it again. */
export function askedMessage({
  question_id,
  content,
  selected_content,
  files,
  images,
  instructions,
  file_target,
}: Omit<RunRequest, 'client_tools'>): Message & { role: 'user' } {
  return {
    role: 'user',
    ...(question_id !== undefined && { question_id }),
    content,
    ...(selected_content !== undefined && { selected_content }),
    ...(files.length > 0 && { files }),
    ...(images.length > 0 && { images }),
    ...(instructions !== undefined && { instructions }),
    ...(file_target !== undefined && { file_target }),
  };
}
