import '../editor.css';
import { useRef } from 'react';
import type { MediaSource } from '../../composition';
import { mediaVisibilityMode } from '../../media';
import { useProgram } from '../../program';
import { useStore, useStudio } from '../../runtime';
import { PaneContext, usePaneOf } from '../pane';
import { StageAudioPlayer } from './StageAudioPlayer';

const isSound = ({ kind }: MediaSource): boolean => kind === 'audio';

/** The players on Preview, for the audio files that are heard. */
export const PreviewAudioPlayers = () =>
  useStudio((state) => state.mediaSources)
    .filter((source) => isSound(source) && mediaVisibilityMode(source) !== 'off')
    .map((source) => <StageAudioPlayer key={source.id} source={source} isInteractive />);

/** The players on Vero. They show the clip's current settings, at the place where the clip was when it was taken. */
export const VeroAudioPlayers = () => {
  const place = useRef<HTMLDivElement>(null);
  const composition = useStore(useProgram().onAir, (onAir) => onAir.composition);
  const edited = useStudio((state) => state.mediaSources);
  const scenes = useStudio((state) => state.scenes);
  const pane = usePaneOf(place, composition.orientation);
  const known = [...edited, ...scenes.flatMap((scene) => scene.composition.mediaSources)];
  const shown = composition.mediaSources.filter((source) => isSound(source) && mediaVisibilityMode(source) === 'on');
  return (
    <div ref={place} className="audio-players">
      <PaneContext value={pane}>
        <div className="audio-players__frame" style={pane.place}>
          {shown.map((source) => {
            const { x, y } = source;
            const now = known.find(({ id }) => id === source.id) ?? source;
            return <StageAudioPlayer key={source.id} source={{ ...now, x, y }} isInteractive={false} />;
          })}
        </div>
      </PaneContext>
    </div>
  );
};
