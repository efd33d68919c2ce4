import { useMutation, useQuery } from '@tanstack/react-query';
import { toast } from 'sonner';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { errorText } from '#renderer/shared/errors/error-text.ts';
import type {
  Addition,
  Conversation,
  ConversationListing,
  CreateConversationAnswer,
  Message,
  MoveConversationRequest,
} from '#shared/service-api/conversations.ts';
import type { ActiveTaskAnswer, Task } from '#shared/service-api/runs.ts';
import { moveConversation } from './move-conversation.ts';

/** The common beginning of the keys of all lists of conversations. Each project has its own list. */
export const CONVERSATIONS_QUERY_KEY = ['conversations'] as const;
export const CONVERSATION_QUERY_KEY = (id: string) => ['conversation', id] as const;

export const getConversation = (id: string) =>
  rendererApiClient.get<Conversation>(`/core/conversations/${id}`);

/** Returns the id as text, the form in which the page uses it. */
export async function createConversation(projectId: number, signal: AbortSignal): Promise<string> {
  const body = { project_id: projectId };
  const { id } = await rendererApiClient.post<CreateConversationAnswer>('/core/conversations', body, {
    signal,
  });
  return String(id);
}

export async function getActiveTask(conversationId: string): Promise<Task | null> {
  const path = `/core/conversations/${conversationId}/active-task`;
  return (await rendererApiClient.get<ActiveTaskAnswer>(path)).task;
}

export const getTask = (taskId: string) => rendererApiClient.get<Task>(`/core/tasks/${taskId}`);
/** Adds a message to the answer that is being written. */
export const addToAnswer = (taskId: string, addition: Addition) =>
  rendererApiClient.post(`/core/tasks/${taskId}/additions`, addition);
export const cancelTask = (taskId: string) =>
  rendererApiClient.post<Task>(`/core/tasks/${taskId}/cancel`, {});

export function useGetConversation({ id }: { id: string | null }) {
  return useQuery({
    queryKey: CONVERSATION_QUERY_KEY(id ?? ''),
    queryFn: () => getConversation(id ?? ''),
    enabled: id !== null,
    // Never outdated by age: it is read again after each change, when it is opened and when the window gets the focus.
    staleTime: Number.POSITIVE_INFINITY,
    refetchOnWindowFocus: 'always',
  });
}

export function useGetConversations({ projectId }: { projectId: number | null }) {
  return useQuery({
    queryKey: [...CONVERSATIONS_QUERY_KEY, projectId],
    queryFn: () =>
      rendererApiClient.get<ConversationListing>('/core/conversations', {
        searchParams: { project_id: projectId },
      }),
    enabled: projectId !== null,
  });
}

export function useUpdateConversationTitle({ onSuccess }: { onSuccess: () => void }) {
  return useMutation({
    mutationFn: ({ id, title }: { id: string; title: string }) =>
      rendererApiClient.patch(`/core/conversations/${id}`, { title }),
    onError: (error) => toast.error(errorText(error)),
    onSuccess: async () => {
      await refetchConversationLists();
      onSuccess();
    },
  });
}

export function useDeleteConversation({ onSuccess }: { onSuccess: (id: string) => void }) {
  return useMutation({
    mutationFn: (id: string) => rendererApiClient.delete(`/core/conversations/${id}`),
    onError: (error) => toast.error(errorText(error)),
    onSuccess: async (_answer, id) => {
      onSuccess(id);
      queryClient.removeQueries({ queryKey: CONVERSATION_QUERY_KEY(id) });
      await refetchConversationLists();
    },
  });
}

type ConversationMove = { id: string } & MoveConversationRequest;

/** Shows the new order at once, and the old one again if saving fails. */
export function useMoveConversation({ onError }: { onError: () => void }) {
  return useMutation({
    mutationFn: ({ id, ...place }: ConversationMove) =>
      rendererApiClient.post(`/core/conversations/${id}/move`, place),
    onMutate: async (move) => {
      await queryClient.cancelQueries({ queryKey: CONVERSATIONS_QUERY_KEY });
      const before = queryClient.getQueriesData<ConversationListing>({ queryKey: CONVERSATIONS_QUERY_KEY });
      queryClient.setQueriesData<ConversationListing>(
        { queryKey: CONVERSATIONS_QUERY_KEY },
        (listing) => listing && { conversations: moveConversation(listing.conversations, move) },
      );
      return before;
    },
    onError: (_error, _move, before = []) => {
      for (const [key, listing] of before) queryClient.setQueryData(key, listing);
      onError();
    },
    // Another window may have moved conversations in the meantime.
    onSettled: () => refetchConversationLists(),
  });
}

/** Also true if no list of conversations has been read yet. */
export function isCanvasListed(canvasId: number): boolean {
  const lists = queryClient
    .getQueriesData<ConversationListing>({ queryKey: CONVERSATIONS_QUERY_KEY })
    .flatMap(([, listing]) => listing ?? []);
  const canvases = lists.flatMap(({ conversations }) => conversations.flatMap((each) => each.canvases));
  return lists.length === 0 || canvases.some(({ canvas_id }) => canvas_id === canvasId);
}

/** With "active", only visible lists are read again. The others are read when they are shown. */
function refetchConversationLists(type: 'all' | 'active' = 'active'): Promise<void> {
  return queryClient.refetchQueries({ queryKey: CONVERSATIONS_QUERY_KEY, type });
}

/** The conversation as this page knows it, which reads it if it has not done so yet. */
export function readConversation(id: string): Promise<Conversation> {
  return queryClient.ensureQueryData({
    queryKey: CONVERSATION_QUERY_KEY(id),
    queryFn: () => getConversation(id),
  });
}

/** The messages of the conversation that this page has already read. */
export function knownMessages(id: string): readonly Message[] {
  return queryClient.getQueryData<Conversation>(CONVERSATION_QUERY_KEY(id))?.messages ?? [];
}

/** Empty until the service has found one. */
export function knownTitle(id: string): string {
  return queryClient.getQueryData<Conversation>(CONVERSATION_QUERY_KEY(id))?.title ?? '';
}

/** Stores messages that the page knows without reading them from the service. */
export function setKnownMessages(id: string, messages: Message[]): void {
  queryClient.setQueryData<Conversation>(CONVERSATION_QUERY_KEY(id), (known) => ({
    id: Number(id),
    title: known?.title ?? '',
    messages,
  }));
}

/** Reads the conversation again, and the lists that may show it. */
export async function refetchConversation(id: string, lists?: 'all' | 'active'): Promise<Conversation> {
  const conversation = await getConversation(id);
  queryClient.setQueryData(CONVERSATION_QUERY_KEY(id), conversation);
  await refetchConversationLists(lists);
  return conversation;
}
