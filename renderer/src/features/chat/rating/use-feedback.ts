import { useMutation, useQuery } from '@tanstack/react-query';
import i18next from 'i18next';
import { toast } from 'sonner';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { hasFailed, queryClient } from '#renderer/shared/account/query-client.tsx';
import { APIError } from '#shared/http/api-error.ts';
import { FeedbackListing, type FeedbackRequest } from '#shared/service-api/feedback.ts';

/** Reads and saves the rating of one answer. `message` is the index of the answer in the conversation. */
export function useFeedback(conversationId: string, message: number) {
  const queryKey = ['feedback', conversationId];
  const query = useQuery({
    queryKey,
    // Validated, because an unexpected response would otherwise break the whole conversation view.
    queryFn: async () =>
      FeedbackListing.parse(await rendererApiClient.get(`/core/conversations/${conversationId}/feedback`)),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  const { mutate, isPending } = useMutation({
    mutationFn: (request: FeedbackRequest) =>
      rendererApiClient.putWithoutResponse(
        `/core/conversations/${conversationId}/feedback/${message}`,
        request,
      ),
    onMutate: async (request) => {
      await queryClient.cancelQueries({ queryKey });
      queryClient.setQueryData<FeedbackListing>(queryKey, (known) => {
        const before = known?.feedback.find((each) => each.message === message);
        const others = known?.feedback.filter((each) => each !== before) ?? [];
        return { feedback: [...others, { ...before, ...request, message }] };
      });
    },
    onError: () => {
      toast.error(i18next.t('chat:feedback.requestFailed'));
      return queryClient.invalidateQueries({ queryKey });
    },
  });
  return {
    /** False if the service doesn't support ratings. */
    isAsked: !(query.error instanceof APIError && query.error.status === 404),
    hasFailed: hasFailed(query),
    feedback: query.data?.feedback.find((each) => each.message === message),
    isSaving: isPending,
    save: mutate,
  };
}
