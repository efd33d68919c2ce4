import { useState } from 'react';
import type { Activity } from '#shared/service-api/conversations.ts';
import { BlockEvidence } from './block-evidence.tsx';
import { SearchRecord } from './search-record.tsx';

/** An answer that did something else rests on more than what it has looked up. */
const lookingUp = /^(?:search_|read_document$)/;

/** Below an answer that cites nothing: what was looked for in vain. */
export function SearchEvidence({ activities }: { activities: readonly Activity[] }) {
  const [isOpen, setIsOpen] = useState(false);
  const searches = activities.flatMap(({ tool, response }) =>
    tool.startsWith('search_') && response ? response : [],
  );
  if (searches.length === 0 || !activities.every(({ tool }) => lookingUp.test(tool))) return null;
  return (
    <BlockEvidence count={searches.length} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
      {searches.map((response) => (
        <SearchRecord key={response.id} response={response} />
      ))}
    </BlockEvidence>
  );
}
