import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import type { QuickAction as ServiceQuickAction } from '#shared/service-api/conversations.ts';
import type { QuickAction } from './quick-action.ts';

const fetchQuickActions = () => rendererApiClient.get<ServiceQuickAction[]>('/core/quick-actions');

/** The quick actions in the page's language. Each component that shows them reads them again. */
export function useQuickActions(): readonly QuickAction[] {
  const { i18n } = useTranslation();
  const language = normalizeLanguage(i18n.language);
  const { data } = useQuery({
    queryKey: ['quickActions', language],
    queryFn: fetchQuickActions,
    staleTime: 0,
  });
  return useMemo(() => (data ?? []).map((action) => localize(action, language)), [data, language]);
}

export function localize(action: ServiceQuickAction, language: string): QuickAction {
  const { id, category, icon, title, description, prompt, canvas } = action;
  const textOf = (texts: Record<string, string>) => texts[language] ?? texts.en ?? '';
  return {
    id,
    category,
    icon,
    title: textOf(title),
    description: textOf(description),
    ...(prompt && { prompt: textOf(prompt) }),
    canvas: canvas === true,
  };
}
