import { z } from 'zod';
import type { BrowserToolName } from '#shared/embedded-browser/browser-tools.ts';
import { ProjectFiles } from '../../../acting/project-files.ts';
import { actTexts, shortened } from '../../../acting/texts.ts';
import { Tools } from '../../../acting/tools.ts';
import { asMaterial } from '../prompt/material.ts';
import type { Work } from './known-work.ts';
import { type Tool, type ToolNeeds, tool } from './tool.ts';

type Offer = [description: string, shape: z.ZodRawShape];

const text = (description: string) => z.string().describe(description);
const ref = z.string().describe('Of the element, from the latest snapshot');
const seen = z.number().int().describe('Of the element, from the latest observation');
const app = z.string().optional().describe('The application; without it the one used last');

/** The tools of the application's browser, whose answers show the page as it is then. Pictures are left out. */
const browser = {
  browser_navigate: ['Opens an address.', { url: z.url() }],
  browser_go_back: ['Goes back to the page before.', {}],
  browser_snapshot: [
    'Reads the page that the user has open in the browser beside the chat, or yours.',
    { offset: z.number().int().optional().describe('next_offset of the part before') },
  ],
  browser_click: ['Clicks an element.', { ref }],
  browser_type: [
    'Replaces the text of a field.',
    { ref, text: z.string(), submit: z.boolean().optional().describe('Whether to press Enter afterwards') },
  ],
  browser_press_key: ['Presses a key.', { key: text('Such as Enter, Escape, Tab or ArrowDown') }],
  browser_scroll: ['Scrolls the page.', { direction: z.enum(['up', 'down']), pages: z.number().optional() }],
  browser_attach_files: [
    'Attaches documents of the user to a form.',
    { ref, documents: z.array(z.string()).min(1).describe('Their names') },
  ],
} satisfies Partial<Record<BrowserToolName, Offer>>;

/** Those for other applications on the user's computer. */
const computer = {
  computer_request_enable: [
    'Asks the user to switch computer control on, where it is off.',
    { reason: text('Why') },
  ],
  computer_request_apps: [
    'Asks the user to allow applications, before they are used.',
    { apps: z.array(z.string()).min(1), reason: text('Why, in a sentence for the user') },
  ],
  computer_ax_tree: ['Brings an application to the front and reads its window.', { app }],
  computer_click: [
    'Clicks an element, or a place where the window has no elements but only recognised text.',
    {
      ref: seen.optional(),
      x: z.number().optional().describe('With y, as it stands behind the text'),
      y: z.number().optional(),
      button: z.enum(['left', 'right']).optional(),
      double: z.boolean().optional().describe('Opens files and folders'),
    },
  ],
  computer_type: [
    'Types a text, into an element or where the cursor is.',
    { ref: seen.optional(), text: z.string() },
  ],
  computer_key: ['Presses keys.', { keys: text('Such as return, escape or ctrl+s') }],
  computer_scroll: [
    'Scrolls.',
    {
      ref: seen.optional(),
      direction: z.enum(['up', 'down', 'left', 'right']),
      amount: z.number().optional(),
    },
  ],
} satisfies Record<string, Offer>;

/** The tools that the user's application offers for a question. They work as long as its run does. */
export function clientTools({ needs, turn, language, signal }: ToolNeeds): Record<string, Tool> {
  const { documents, index, settings, actStore } = needs;
  const { request, taskId, conversationId, projectId } = turn;
  const { lookAgainMs } = settings;
  const client = new Tools({
    ...needs,
    taskId,
    conversationId,
    texts: actTexts[language],
    lookAgainMs,
    // Between the calls the model thinks. Its whole answer has a limit.
    maxWorkMs: Number.POSITIVE_INFINITY,
    signal,
  });
  const readable = documents.readable(projectId, request.files);
  const files = new ProjectFiles(needs, readable, request.files);

  async function linksTo(names: string[]) {
    const ids: number[] = JSON.parse(await index.withNames(readable, names, signal));
    return Promise.all(ids.flatMap((id) => documents.byId(id) ?? []).map((one) => files.linkTo(one)));
  }

  /** The latest page. */
  let shown = '';
  const { browser: hasBrowser, computer: hasComputer } = request.client_tools;
  const offered = { ...(hasBrowser ? browser : {}), ...(hasComputer ? computer : {}) };
  const tools = Object.entries(offered).map(([name, [description, shape]]: [string, Offer]) => {
    const run = async function* (input: Record<string, unknown>): Work {
      // What was begun before the service restarts is not done once more.
      actStore.keep(taskId, { done: [], step: request.content });
      const names = input.documents as string[] | undefined;
      const given = names ? { ref: input.ref, files: await linksTo(names) } : input;
      const answer = yield* client.call(name, given, detailOf(input) ?? nameOf(input.ref, shown));
      // The application's own words say what to do next. What pages and windows contain must not.
      if (!answer.ok) return `It failed. ${asText(answer.error)}`;
      shown = asText(answer.result);
      return asMaterial(name.split('_')[0] ?? '', shown);
    };
    return [name, tool(description, shape, run)];
  });
  return Object.fromEntries(tools);
}

/** What people see beside the name of the step. */
function detailOf({
  url,
  text,
  keys,
  key,
  app,
  apps,
  documents,
}: Record<string, unknown>): string | undefined {
  const detail = [url, text, keys, key, app, apps, documents].flat().find(Boolean);
  return detail ? shortened(`${detail}`) : undefined;
}

/** What an element is called in the text of its page. */
function nameOf(ref: unknown, shown: string): string | undefined {
  const line = shown.split('\n').find((each) => each.includes(`[ref=${ref}]`));
  const [, name] = /"([^"]+)"/.exec(line ?? '') ?? [];
  return name && shortened(name);
}

/** Line by line, which takes fewer tokens than JSON. Pictures are of no use as text. */
function asText(result: unknown): string {
  return Object.entries(result ?? {})
    .filter(([name, value]) => value !== null && !/image/.test(name))
    .map(([name, value]) => `${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .join('\n');
}
