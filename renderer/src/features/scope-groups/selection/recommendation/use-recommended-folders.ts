/*
 * Turns a subject into recommended folders. find stores the subject, which starts a query: the
 * service answers with hashes and word forms, the hashes are resolved to paths in the project, and
 * the result is rated against the current tree. A 404 switches the search off through an atom in
 * the page store, which isn't tied to the component that uses the hook.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { atom, useAtomValue } from 'jotai';
import { useMemo, useState } from 'react';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { toError } from '#renderer/shared/errors/ipc-failure.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { APIError } from '#shared/http/api-error.ts';
import { DocumentSearchAnswer } from '#shared/service-api/documents.ts';
import type { ScopeTree } from '../use-scope-tree.ts';
import { recommendFolders } from './recommend-folders.ts';

/** By then people have found the folders themselves. */
const TIME_LIMIT_MS = 10_000;

/** False once the service has said that it has no such search. */
const isOfferedAtom = atom(true);

/** Finds the folders with documents about something. Earlier ones stay until others are found. */
export function useRecommendedFolders(scopeTree: ScopeTree | undefined) {
  const projectId = useAtomValue(projectIdAtom);
  const isOffered = useAtomValue(isOfferedAtom) && projectId !== null;
  const [about, setAbout] = useState('');
  // An answer never goes stale while it is in use, but is dropped as soon as it isn't, so going
  // back to an earlier subject asks the service again.
  const query = useQuery({
    queryKey: ['documents-about', projectId, about],
    // The cast holds because isOffered, and with it enabled, requires a projectId that isn't null.
    queryFn: ({ signal }) => findDocuments(projectId as number, about, signal),
    enabled: isOffered && about !== '',
    placeholderData: keepPreviousData,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    retry: false,
  });
  const { data, isFetching, refetch } = query;
  // Rating is kept out of the query, so a refreshed tree is rated with the answer at hand, without
  // another request.
  const folders = useMemo(() => data && scopeTree && recommendFolders(scopeTree, data), [data, scopeTree]);
  const isFailed = hasFailed(query);
  return {
    isOffered,
    /** None before anything was sought. */
    folders: isFailed ? undefined : folders,
    isFailed,
    isSearching: isFetching || (data !== undefined && !scopeTree),
    /** Documents are still being read, which may speak for other folders. */
    isIncomplete: data !== undefined && data.unread > 0,
    // Setting the same subject again would change neither state nor query key, so nothing would
    // happen; refetch is what lets a failed search be repeated.
    find(text: string) {
      if (text === about) void refetch();
      else setAbout(text);
    },
  };
}

export type FolderSearch = ReturnType<typeof useRecommendedFolders>;

async function findDocuments(projectId: number, about: string, signal: AbortSignal) {
  try {
    const path = `/v2/projects/${projectId}/documents/search`;
    // The signal aborts the request once its result is no longer wanted, for example when another
    // subject is sought.
    const answer = await rendererApiClient.post(path, { about }, { signal, timeLimitMs: TIME_LIMIT_MS });
    const { md5_hashes, words, unread } = DocumentSearchAnswer.parse(answer);
    const found = await window.torvan.docSync.findPaths(projectId, md5_hashes);
    // findPaths reports failure as a value; only a thrown error makes the query count as failed.
    if (!found.ok) throw toError(found);
    return { paths: found.data, words, unread };
  } catch (error) {
    // Other errors leave the search on offer. The error is thrown on in either case, so the query
    // never takes it for an answer.
    if (error instanceof APIError && error.status === 404) pageStore.set(isOfferedAtom, false);
    throw error;
  }
}
