import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { chromium, type Page } from 'playwright-core';
import rehypeStringify from 'rehype-stringify';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkRehype from 'remark-rehype';
import { unified } from 'unified';
import { ensureChromium } from '../../lib/chromium.ts';
import { escapeXml } from '../blocks.ts';

const style = `
  body { font: 15px/1.7 Pretendard, sans-serif; max-width: 44em; margin: 2em auto; color: #222 }
  h1 { font-size: 1.7em } h2 { font-size: 1.25em; margin-top: 1.8em }
  table { border-collapse: collapse; width: 100% } th, td { border: 1px solid #999; padding: 0.3em 0.7em; text-align: left }`;

export function writeWebPage(markdown: string): string {
  const body = unified()
    .use(remarkParse)
    .use(remarkGfm)
    .use(remarkRehype)
    .use(rehypeStringify)
    .processSync(markdown);
  const title = /^# (.*)/m.exec(markdown)?.[1] ?? '';
  const language = /\p{Script=Hangul}/u.test(title) ? 'ko' : 'en';
  return `<!doctype html>
<html lang="${language}">
<head><meta charset="utf-8"><title>${escapeXml(title)}</title><style>${style}</style></head>
<body>
${body}
</body>
</html>
`;
}

/** Puts pages on paper, with the help of a browser. */
export class Printer {
  readonly #page: Page;

  private constructor(page: Page) {
    this.#page = page;
  }

  static async open(): Promise<Printer> {
    const browser = await chromium.launch({ executablePath: ensureChromium(), args: ['--no-sandbox'] });
    return new Printer(
      await browser.newPage({ viewport: { width: 900, height: 1200 }, deviceScaleFactor: 1.6 }),
    );
  }

  async print(markdown: string): Promise<Buffer> {
    await this.#show(markdown);
    return this.#page.pdf({
      format: 'A4',
      margin: { top: '15mm', bottom: '15mm', left: '12mm', right: '12mm' },
    });
  }

  /** Like a sheet that lay a little askew on the glass. */
  async scan(markdown: string, type: 'png' | 'jpeg'): Promise<Buffer> {
    await this.#show(markdown);
    await this.#page.addStyleTag({
      content: `
        html { background: #efeee9 } body { transform: rotate(0.5deg); padding: 1em 3em; filter: blur(0.3px) }
        body { font-size: 18px; color: #333 }`,
    });
    return this.#page.screenshot({ type, ...(type === 'jpeg' && { quality: 60 }) });
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#page.context().browser()?.close();
  }

  async #show(markdown: string): Promise<void> {
    await this.#page.setContent(writeWebPage(markdown));
    await this.#page.addStyleTag({ content: pretendard() });
    await this.#page.evaluate('document.fonts.ready');
  }
}

function pretendard(): string {
  const { resolve } = createRequire(import.meta.url);
  const faces = [
    ['Regular', 400],
    ['Bold', 700],
  ].map(([name, weight]) => {
    const font = readFileSync(resolve(`pretendard/dist/web/static/woff2/Pretendard-${name}.woff2`), 'base64');
    return `@font-face { font-family: Pretendard; font-weight: ${weight}; src: url(data:font/woff2;base64,${font}) }`;
  });
  return faces.join('\n');
}
