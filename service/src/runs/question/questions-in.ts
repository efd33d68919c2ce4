/** The questions of a message that is nothing but several whole ones. */
export function questionsIn(message: string): string[] {
  const sentences = message.trim().split(/(?<=[?？])\s+/);
  return sentences.every((sentence) => /\p{L}{2}.*[?？]$/su.test(sentence)) ? sentences : [message];
}
