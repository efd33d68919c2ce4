import { fetchRendering } from './fetch-rendering.ts';

export interface Rendering {
  /** The address of the rendering, which expires. */
  renderUrl: string;
  /** Requests a new address. Without it, an expired address is an error. */
  renewRenderUrl?(): Promise<string>;
}

export type ReadRendering = (init?: RequestInit) => Promise<Response>;

/** Reads the rendering of a document, as a whole or in parts, and renews its address when it expires. */
export function createRenderingReader({ renderUrl, renewRenderUrl }: Rendering): ReadRendering {
  let link = Promise.resolve(renderUrl);
  return async (init) => {
    const used = link;
    const answer = await fetchRendering(await used, init);
    if (answer.ok) return answer;
    if (answer.status !== 403 || !renewRenderUrl) {
      throw new Error(`문서를 읽지 못했습니다 (${answer.status})`);
    }
    // If several requests fail at once, only the first one renews the address.
    if (link === used) {
      link = renewRenderUrl();
      // The next request tries again.
      link.catch(() => {
        link = used;
      });
    }
    const renewed = await fetchRendering(await link, init);
    if (!renewed.ok) throw new Error(`문서를 읽지 못했습니다 (${renewed.status})`);
    return renewed;
  };
}
