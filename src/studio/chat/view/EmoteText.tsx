import { splitEmotes } from '../../../emotes';
import { isPlatformPicture } from '../../../strangersPictures';
import { StrangersPicture } from '../../../ui';

/** Anybody can type the address of an emote, so only pictures from the platforms' own servers are loaded. */
const Emote = ({ address }: { address: string }) => {
  const word = <span className="legend">Emote</span>;
  if (!isPlatformPicture(address)) return word;
  return <StrangersPicture className="emote" address={address} alt="Emote" size={20} otherwise={word} />;
};

/** A text with emotes, which are small pictures of a platform. */
export const EmoteText = ({ value }: { value: string }) =>
  splitEmotes(value).map((part, index) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: a text never changes, and may hold one picture twice.
    'text' in part ? part.text : <Emote key={index} address={part.emote} />,
  );
