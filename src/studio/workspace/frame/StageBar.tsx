import { Chip, type Tally } from '../../../ui';
import { sentQuality } from '../../broadcast';
import { FilmTimeLeft } from '../../media';
import { OrientationControl, useProgram, VeroModeControl } from '../../program';
import { isCanvasOnVero, isInAnothersShow, isOnAir, type StudioState, useStore, useStudio } from '../../runtime';
import { pictureSizeText } from '../pictureSize';
import { MonitorButton } from './MonitorButton';

export type Bus = 'preview' | 'program';

const showsVero = (bus: Bus, state: StudioState): boolean => bus === 'program' || isCanvasOnVero(state);

/** In Vero Mode, Preview shows Vero, too, but Vero keeps a monitor of its own. */
const isVeroMonitor = (bus: Bus, state: StudioState): boolean =>
  bus === 'program' || state.studioScreenMode === 'single' || isInAnothersShow(state);

/**
 * The scene that stays on Vero although the canvas goes there without a TAKE, because the new scene has no layer yet.
 */
export const useSceneBeforeBlank = (): string | undefined => {
  const takenId = useStore(useProgram().onAir, ({ sceneId }) => sceneId);
  return useStudio((state) => {
    const { activeScene, scenes } = state;
    const isWaiting = isCanvasOnVero(state) && takenId !== activeScene;
    return isWaiting ? scenes.find(({ id }) => id === takenId)?.name : undefined;
  });
};

/** Red only while an audience sees the picture. */
export const useBusTally = (bus: Bus): Tally | undefined => {
  const isBlank = useSceneBeforeBlank() !== undefined;
  return useStudio((state) => {
    if (!showsVero(bus, state) || (isBlank && bus === 'preview')) return 'next';
    return isOnAir(state) ? 'air' : undefined;
  });
};

/** In Vero Mode, both monitors are marked alike. The names tell which of them viewers get, and which is edited. */
export const StageTab = ({ bus }: { bus: Bus }) => {
  const tally = useBusTally(bus);
  const isVero = useStudio((state) => isVeroMonitor(bus, state));
  const name = isVero ? 'Vero' : 'Preview → Vero';
  return (
    <Chip tally={tally} isLit={tally === 'air'}>
      {tally === 'next' ? 'Preview' : name}
    </Chip>
  );
};

const formatOf = (bus: Bus, state: StudioState): string => {
  const quality = showsVero(bus, state) ? sentQuality(state) : state.quality;
  const size = pictureSizeText(quality);
  return showsVero(bus, state) ? `${size} · ${quality.fps} fps` : size;
};

/** The name and format of the scene on a monitor, with the monitor's controls. */
export const StageLegend = ({ bus }: { bus: Bus }) => {
  const takenId = useStore(useProgram().onAir, ({ sceneId }) => sceneId);
  const name = useStudio(
    ({ scenes, activeScene }) => scenes.find(({ id }) => id === (bus === 'preview' ? activeScene : takenId))?.name,
  );
  const hasVeroControls = useStudio((state) => isVeroMonitor(bus, state));
  return (
    <>
      <span className="bus__name grow cut" dir="auto">
        {name}
      </span>
      {hasVeroControls && <FilmTimeLeft />}
      <span className="legend stage__format">{useStudio((state) => formatOf(bus, state))}</span>
      {bus === 'preview' ? <OrientationControl /> : <VeroModeControl />}
      {hasVeroControls && <MonitorButton />}
    </>
  );
};
