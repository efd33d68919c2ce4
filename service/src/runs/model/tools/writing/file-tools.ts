import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { StoredArtifact } from '../../../../artifacts/artifact-store.ts';
import { type FileFormat, formats } from '../../../../artifacts/making/formats.ts';
import { fileEvents } from '../../../file-events.ts';
import { runTexts } from '../../../texts.ts';
import { asMaterial } from '../../prompt/material.ts';
import type { Work } from '../known-work.ts';
import { type Tool, type ToolNeeds, tool } from '../tool.ts';

/** Makes files and changes them, each time in a new version. */
export function fileTools({ needs, turn, language, known, signal }: ToolNeeds): Record<string, Tool> {
  const { artifacts, artifactStore } = needs;
  const find = (name: string) =>
    artifactStore.filesOf(turn.conversationId).find(({ filename }) => filename === name);

  const write = (title: string, format: FileFormat, markdown: string) =>
    known.run(async function* (own) {
      // A run that begins again has made it before.
      await artifacts.forgetTask(own.taskId);
      const asked = { format, title, about: '', earlier: find(`${title}.${format}`) };
      const written = { asked, sources: [], markdown, texts: runTexts[language] };
      yield* fileEvents(needs, own, written, signal);
    });

  async function* withFile(name: string, work: (file: StoredArtifact, text: string) => Work): Work {
    const file = find(name);
    if (file) return yield* work(file, await artifacts.read(file));
    const names = artifactStore.filesOf(turn.conversationId).map(({ filename }) => filename);
    return `There is no such file. There are: ${names.join(', ') || 'none'}`;
  }
  const existing = z.string().describe('With its ending');

  return {
    make_file: tool(
      'Makes a file for the user to keep, or the next version of the one with this name.',
      {
        name: z.string().describe('Without an ending'),
        format: z.enum(Object.keys(formats) as [FileFormat]),
        content: z
          .string()
          .describe(
            'All that it says, in Markdown. xlsx: each table is a sheet, named by the heading above it; its head is row 1, and cells may hold formulas such as =SUM(B2:B9). pptx: each heading begins a slide, and quotes (>) are speaker notes. png: a bar chart of a table.',
          ),
      },
      ({ name, format, content }) =>
        write(name.endsWith(`.${format}`) ? name.slice(0, -format.length - 1) : name, format, content),
    ),
    read_file: tool(
      'Reads a file that was made in this conversation, as Markdown.',
      { name: existing },
      ({ name }) =>
        withFile(name, async function* (_, text) {
          const step = { type: 'activity', id: randomUUID(), tool: 'read_document', detail: name } as const;
          yield { ...step, status: 'completed' };
          return asMaterial(name, text);
        }),
    ),
    change_file: tool(
      'Changes a part of a file that was made in this conversation.',
      {
        name: existing,
        old_text: z.string().min(1).describe('What to replace, word for word as read_file shows it'),
        new_text: z.string().describe('In Markdown'),
        everywhere: z.boolean().optional().describe('Whether to replace it wherever it stands'),
      },
      ({ name, old_text, new_text, everywhere }) =>
        withFile(name, async function* ({ format }, text) {
          const around = text.split(old_text);
          if (around.length === 1) return `It doesn’t say that. It says:\n${asMaterial(name, text)}`;
          if (around.length > 2 && !everywhere)
            return 'It says that several times. Take more of what is around it.';
          return yield* write(name.slice(0, -format.length - 1), format, around.join(new_text));
        }),
    ),
  };
}
