import {
  type Composition,
  frameRectInContainer,
  isCompositionEmpty,
  type Orientation,
  type Size,
} from '../../composition';
import {
  buildProgramScene,
  type ChatLine,
  type GuestLooks,
  type ProgramLayer,
  type Stage,
  type StillLayer,
  stageFor,
  type VideoLayer,
} from '../../drawing';
import type { RenderScene, SceneLayer, Still, ViewShape } from './messages';

/** The picture is composed once, as large and as often as the most demanding view shows it. */
export const composedShape = (views: readonly ViewShape[], orientation: Orientation): ViewShape => {
  const frames = views.map(({ width, height }) => frameRectInContainer(width, height, orientation));
  return {
    width: Math.max(2, ...frames.map(({ width }) => Math.round(width))),
    height: Math.max(2, ...frames.map(({ height }) => Math.round(height))),
    fps: Math.max(1, ...views.map(({ fps }) => fps)),
  };
};

const isMoving = (layer: ProgramLayer): layer is VideoLayer => 'sourceId' in layer;

/** False for a guest's shared screen. */
const isPerson = (layer: VideoLayer): boolean =>
  layer.type === 'camera' || (layer.type === 'remote' && layer.isBackdrop === undefined);

/** Strokes never change, they are only added and removed, so their ids identify a drawing. */
const lookOf = ({ id: _id, z: _z, ...layer }: ProgramLayer) =>
  'strokes' in layer ? layer.strokes.map(({ id }) => id) : layer;

const keyOf = ({ orientation, output }: Stage, ...look: unknown[]): string =>
  JSON.stringify([orientation, output.width, output.height, ...look]);

type Content = {
  size: Size;
  chat: readonly ChatLine[];
  guests: GuestLooks;
  /** People are shown in frames. */
  hasTileFrames: boolean;
  /** `undefined` while the picture has not loaded. */
  tokenOf: (url: string) => string | undefined;
};

/** Describes scenes for the compositor, and collects in `stills` what the painter must draw for them. */
export const createSceneDescriber = ({ size, chat, guests, hasTileFrames, tokenOf }: Content) => {
  const stills = new Map<string, Still>();

  const stillOf = (layer: StillLayer): Pick<Still, 'chat'> & { layer?: StillLayer } => {
    if (layer.type === 'overlay' && layer.overlayKey === 'chatBox') return { layer, chat };
    if (!('url' in layer)) return { layer };
    const token = tokenOf(layer.url);
    // Without a picture, the tile shows the guest's initials.
    if (layer.type === 'guest-tile') return { layer: { ...layer, url: token ?? '' } };
    return token ? { layer: { ...layer, url: token } } : {};
  };

  const describeLayer = (given: ProgramLayer, stage: Stage): SceneLayer[] => {
    if (isMoving(given)) {
      const { label, tile, hasBackdrop, ...moving } = {
        label: undefined,
        tile: given.box,
        hasBackdrop: false,
        ...given,
      };
      if (hasBackdrop && moving.type === 'remote')
        return [true, false]
          .map((isBackdrop) => ({ ...moving, isBackdrop }))
          .flatMap((layer) => describeLayer(layer, stage));
      const picture: SceneLayer = { key: keyOf(stage, lookOf(moving)), moving };
      const isFramed = hasTileFrames && isPerson(moving);
      if (!label && !isFramed) return [picture];
      const { id, z, rotation } = moving;
      return [picture, ...describeLayer({ id, z, box: tile, rotation, type: 'tile-front', label, isFramed }, stage)];
    }
    const { layer, chat: lines } = stillOf(given);
    if (!layer) return [];
    const key = keyOf(stage, lookOf(layer), lines);
    stills.set(key, { stage, layer, chat: lines });
    return [{ key }];
  };

  return {
    stills,
    describe: (composition: Composition): RenderScene => {
      const { orientation, layers } = buildProgramScene(composition, guests);
      const stage = stageFor(orientation, size);
      const scene = { stage, layers: layers.flatMap((layer) => describeLayer(layer, stage)) };
      // If the sources are only heard, hidden or away, viewers see black: the text is for the operator.
      if (!isCompositionEmpty(composition)) return scene;
      const placeholder = keyOf(stage, 'placeholder');
      stills.set(placeholder, { stage });
      return { ...scene, placeholder };
    },
  };
};
