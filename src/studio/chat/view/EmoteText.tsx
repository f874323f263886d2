import { splitEmotes } from '../../../emotes';

/** A text with the platforms' own pictures in it. */
export const EmoteText = ({ value }: { value: string }) =>
  splitEmotes(value).map((part, index) =>
    'text' in part ? (
      part.text
    ) : (
      <img
        // biome-ignore lint/suspicious/noArrayIndexKey: a text never changes, and may hold one picture twice.
        key={index}
        className="emote"
        src={part.emote}
        alt="Emote"
        width={20}
        height={20}
        loading="lazy"
        decoding="async"
        referrerPolicy="no-referrer"
      />
    ),
  );
