import { useState } from 'react';
import { splitEmotes } from '../../../emotes';

const Emote = ({ address }: { address: string }) => {
  const [hasFailed, setFailed] = useState(false);
  if (hasFailed) return <span className="legend">Emote</span>;
  return (
    <img
      className="emote"
      src={address}
      alt="Emote"
      width={20}
      height={20}
      loading="lazy"
      decoding="async"
      referrerPolicy="no-referrer"
      onError={() => setFailed(true)}
    />
  );
};

/** A text with the platforms' own pictures in it. */
export const EmoteText = ({ value }: { value: string }) =>
  splitEmotes(value).map((part, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: a text never changes, and may hold one picture twice.
    'text' in part ? part.text : <Emote key={index} address={part.emote} />,
  );
