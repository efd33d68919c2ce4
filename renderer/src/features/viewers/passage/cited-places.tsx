import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import { atPlace, type CitationTarget } from './citation-target.ts';
import styles from './notice.module.css';
import { PlaceChoice } from './place-choice.tsx';

interface CitedPlacesProps {
  citation: CitationTarget;
  onChange(citation: CitationTarget): void;
}

/** A line above a document whose cited passage stands at several places. */
export function CitedPlaces({ citation, onChange }: CitedPlacesProps) {
  const { t } = useTranslation('viewers');
  const { places = [], place = 0 } = citation;
  if (places.length < 2) return null;
  return (
    <div className={`${styles.notice} ${styles.places}`} data-ui="viewer.cited-places">
      <PlaceChoice
        label={t('citationLocationChoice')}
        places={places}
        place={place}
        onChoose={(chosen) => onChange(atPlace(citation, chosen))}
      />
      <IconButton
        label={t('citationLocationClose')}
        icon={<X size={14} aria-hidden="true" />}
        onClick={() => onChange({ ...citation, places: undefined })}
      />
    </div>
  );
}
