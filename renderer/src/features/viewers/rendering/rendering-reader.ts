import { fetchRendering } from './fetch-rendering.ts';

export interface Rendering {
  /** Where the service shows the document, for a while. */
  renderUrl: string;
  /** Asks for a link that works again. Without it, one that has run out is a failure. */
  renewRenderUrl?(): Promise<string>;
}

export type ReadRendering = (init?: RequestInit) => Promise<Response>;

/** Reads what the service shows of a document, in one go or in parts, also when its link runs out in between. */
export function createRenderingReader({ renderUrl, renewRenderUrl }: Rendering): ReadRendering {
  let link = Promise.resolve(renderUrl);
  return async (init) => {
    const used = link;
    const answer = await fetchRendering(await used, init);
    if (answer.ok) return answer;
    if (answer.status !== 403 || !renewRenderUrl) {
      throw new Error(`문서를 읽지 못했습니다 (${answer.status})`);
    }
    // Of several parts that are refused together, the first asks for all.
    if (link === used) {
      link = renewRenderUrl();
      // The next one may have more luck.
      link.catch(() => {
        link = used;
      });
    }
    const renewed = await fetchRendering(await link, init);
    if (!renewed.ok) throw new Error(`문서를 읽지 못했습니다 (${renewed.status})`);
    return renewed;
  };
}
