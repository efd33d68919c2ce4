interface Answers {
  /** By their questions. */
  answers: Record<string, string>;
  charactersAFrame: number;
  conversations?: readonly { id: number; title: string; messages: readonly object[] }[];
}

/** Runs in the page: what the service would say of conversations comes from here, at the pace that is measured. */
export function answerFromHere({ answers, charactersAFrame, conversations = [] }: Answers): void {
  const stream = (answer: string) => {
    let position = 0;
    const encoder = new TextEncoder();
    return new ReadableStream({
      async pull(controller) {
        const send = (event: object) =>
          controller.enqueue(encoder.encode(`data: ${JSON.stringify(event)}\n\n`));
        if (position === 0) send({ type: 'run_started', task_id: '1' });
        await new Promise(requestAnimationFrame);
        send({ type: 'delta', content: answer.slice(position, position + charactersAFrame) });
        position += charactersAFrame;
        // With 5 characters a frame, an answer of 12 goes out as 5, 5 and 2, and the third pull
        // also completes it. An empty answer still gets one empty piece and its end.
        if (position < answer.length) return;
        send({ type: 'completed', message: { role: 'assistant', content: answer } });
        controller.close();
      },
    });
  };

  const fetchFromService = window.fetch;
  window.fetch = async (input, init) => {
    const { pathname } = new URL(String(input));
    if (pathname.endsWith('/runs')) {
      return new Response(stream(answers[JSON.parse(String(init?.body)).content] ?? ''));
    }
    if (pathname.endsWith('/active-task')) return Response.json({ task: null });
    const conversation = conversations.find(({ id }) => pathname === `/core/conversations/${id}`);
    if (conversation) return Response.json(conversation);
    // Creating a conversation goes to the service, and so does the list when none were given.
    if (pathname === '/core/conversations' && init?.method !== 'POST' && conversations.length > 0) {
      const updated_at = new Date().toISOString();
      return Response.json({
        conversations: conversations.map(({ id, title }) => ({ id, title, updated_at, canvases: [] })),
      });
    }
    return fetchFromService(input, init);
  };
}
