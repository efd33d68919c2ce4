import { useQuery } from '@tanstack/react-query';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import type { ModelListing } from '#shared/service-api/conversations.ts';

const MODELS_QUERY_KEY = ['models'] as const;

type Models = ModelListing['models'];

export function useModels(): Models {
  const { data } = useQuery({
    queryKey: MODELS_QUERY_KEY,
    queryFn: () => rendererApiClient.get<ModelListing>('/core/models'),
    staleTime: Number.POSITIVE_INFINITY,
  });
  return data?.models ?? [];
}

export function knownModels(): Models {
  return queryClient.getQueryData<ModelListing>(MODELS_QUERY_KEY)?.models ?? [];
}

/** The chosen model, or the one that answers without a choice. */
export function modelOf(models: Models, choice: string | null): Models[number] | undefined {
  return models.find(({ id }) => id === choice) ?? models[0];
}
