import { htmlDocumentCsp } from './security-policy.ts';

/**
 * An empty page that replaces itself with the HTML document sent by its parent frame. `document.write`
 * removes all listeners, so the parent injects its own script afterwards. The frame needs
 * `sandbox="allow-scripts"`; otherwise the document could open web sites and read other documents.
 */
const htmlDocumentShellPage = `<!doctype html>
<html>
<head><meta charset="utf-8"></head>
<body><script>
addEventListener('message', ({ source, data }) => {
  if (source !== parent || data?.type !== 'torvan:html-document' || typeof data.html !== 'string') return;
  document.open();
  document.write(data.html);
  document.close();
  if (typeof data.bridgeScript !== 'string') return;
  const script = document.createElement('script');
  script.textContent = data.bridgeScript;
  document.body.append(script);
});
</script></body>
</html>
`;

export function getHtmlDocumentResponse({ pathname }: URL): Response {
  if (pathname !== '/viewer') return new Response('Not Found', { status: 404 });
  return new Response(htmlDocumentShellPage, {
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Content-Security-Policy': htmlDocumentCsp,
      'Cache-Control': 'no-store',
    },
  });
}
