/*
 * Lists a player for each audible clip in two places. Preview takes the clips from the studio
 * state and relies on a pane from its surroundings, while Vero takes them from the composition on
 * air and measures a pane of its own.
 */
import '../editor.css';
import { useRef } from 'react';
import type { MediaSource } from '../../composition';
import { mediaVisibilityMode } from '../../media';
import { useProgram } from '../../program';
import { useStore, useStudio } from '../../runtime';
import { canvasesOf } from '../../scenes';
import { PaneContext, usePaneOf } from '../pane';
import { StageAudioPlayer } from './StageAudioPlayer';

const isSound = ({ kind }: MediaSource): boolean => kind === 'audio';

/** The players on Preview, for the audio files that are heard. */
export const PreviewAudioPlayers = () =>
  useStudio((state) => state.mediaSources)
    .filter((source) => isSound(source) && mediaVisibilityMode(source) !== 'off')
    .map((source) => <StageAudioPlayer key={source.id} source={source} isInteractive />);

/** Shows the clip's current settings, at the place where the clip was when it was taken. */
const VeroAudioPlayer = ({ taken }: { taken: MediaSource }) => {
  const { id, x, y } = taken;
  // The clip is looked up by its id on all the canvases, since it need not be on the one that is
  // being edited. If it is on none of them, the taken copy serves instead.
  const edited = useStudio((state) =>
    canvasesOf(state)
      .flatMap(({ mediaSources }) => mediaSources)
      .find((source) => source.id === id),
  );
  return <StageAudioPlayer source={{ ...(edited ?? taken), x, y }} isInteractive={false} />;
};

/** The players on Vero. */
export const VeroAudioPlayers = () => {
  // `usePaneOf` measures this element when it mounts, so it is rendered even when there are no
  // clips to show.
  const place = useRef<HTMLDivElement>(null);
  const composition = useStore(useProgram().onAir, (onAir) => onAir.composition);
  const pane = usePaneOf(place, composition.orientation);
  // Stricter than on Preview, where each mode except `off` gets a player.
  const shown = composition.mediaSources.filter((source) => isSound(source) && mediaVisibilityMode(source) === 'on');
  return (
    <div ref={place} className="audio-players">
      <PaneContext value={pane}>
        <div className="audio-players__frame" style={pane.place}>
          {shown.map((source) => (
            <VeroAudioPlayer key={source.id} taken={source} />
          ))}
        </div>
      </PaneContext>
    </div>
  );
};
