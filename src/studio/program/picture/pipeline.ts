import type { Composition, Orientation } from '../../composition';
import { buildProgramLayers, type ChatItem } from '../../drawing';
import type { Feeds } from '../../feeds';
import type { SentVideo } from './bitrateFiller';
import { startCompositor } from './compositor';
import type {
  FromCompositor,
  FromOutlet,
  RenderState,
  ToOutlet,
  ToPacer,
  ToPainter,
  ViewCounts,
  ViewShape,
  ViewTarget,
} from './messages';
import { createPictureLibrary } from './pictureLibrary';
import { composedShape, createSceneDescriber } from './renderState';

/** What a bus shows. `orientation` is the output's; a composition that was taken earlier may have the other one. */
export type BusContent = {
  orientation: Orientation;
  composition: Composition;
  standby?: Composition;
  take: RenderState['take'];
  chat: readonly ChatItem[];
};

export type PipelineGiven = {
  sources: Feeds['sources'];
  content: () => BusContent;
  onContentChange: (listener: () => void) => () => void;
  onReport: (report: FromCompositor) => void;
  addLog: (line: string) => void;
};

const picturesOf = (composition?: Composition): string[] =>
  composition ? buildProgramLayers(composition).flatMap((layer) => (layer.type === 'image' ? layer.url : [])) : [];

/**
 * The workers that make one bus's picture: page → painter → compositor → outlet → pacer. The page only describes, when
 * something has changed, so whatever keeps it busy costs no frame.
 */
export const startPipeline = ({ sources, content, onContentChange, onReport, addLog }: PipelineGiven) => {
  const painter = new Worker(new URL('./painterWorker.ts', import.meta.url), { type: 'module', name: 'painter' });
  const outlet = new Worker(new URL('./outletWorker.ts', import.meta.url), { type: 'module', name: 'outlet' });
  const pacer = new Worker(new URL('./pacerWorker.ts', import.meta.url), { type: 'module', name: 'pacer' });
  const tellPainter = (message: ToPainter, transfer: Transferable[] = []) => painter.postMessage(message, transfer);
  const tellOutlet = (message: ToOutlet, transfer: Transferable[] = []) => outlet.postMessage(message, transfer);
  const views = new Map<number, { shape: ViewShape; onCounts?: (counts: ViewCounts) => void }>();
  let lastView = 0;
  let revision = 0;
  let isDue = false;
  let lastError = '';

  // What fails once in a worker fails in every frame.
  const logError = ({ message = 'a worker could not be loaded' }: ErrorEvent) => {
    if (message !== lastError) addLog(`[program-renderer] ${message}`);
    lastError = message;
  };

  const describe = () => {
    isDue = false;
    if (views.size === 0) return;
    const { orientation, composition, standby, take, chat } = content();
    const shown = picturesOf(composition);
    const used = [...shown, ...picturesOf(standby)];
    pictures.load(used);
    if (shown.some(pictures.isWorthWaitingFor)) return;

    const shapes = [...views.values()].map(({ shape }) => shape);
    const { fps, ...size } = composedShape(shapes, orientation);
    const scenes = createSceneDescriber({ size, chat, tokenOf: pictures.tokenOf });
    const scene = scenes.describe(composition);
    revision += 1;
    const state = { revision, size, fps, scene, standby: standby && scenes.describe(standby), take };
    tellPainter({ kind: 'state', state, stills: scenes.stills });
    pictures.keepOnly(used);
  };
  const describeSoon = () => {
    if (!isDue) queueMicrotask(describe);
    isDue = true;
  };
  const pictures = createPictureLibrary({
    give: (token, bitmap) => tellPainter({ kind: 'picture', token, bitmap }, bitmap ? [bitmap] : []),
    onChange: describeSoon,
  });

  const connectCompositor = () => {
    const started = startCompositor({ sources, onMessage: onReport, onError: logError });
    tellPainter({ kind: 'compositor', port: started.painterPort }, [started.painterPort]);
    tellOutlet({ kind: 'compositor', port: started.outletPort, epoch: performance.timeOrigin }, [started.outletPort]);
    return started;
  };
  let compositor = connectCompositor();

  const pace = (frames: WritableStream<VideoFrame>): MessagePort => {
    const { port1, port2 } = new MessageChannel();
    pacer.postMessage({ frames, port: port1, epoch: performance.timeOrigin } satisfies ToPacer, [frames, port1]);
    return port2;
  };

  for (const worker of [painter, outlet, pacer]) worker.onerror = logError;
  outlet.onmessage = ({ data }: MessageEvent<FromOutlet>) => {
    if (data.kind === 'counts') return views.get(data.id)?.onCounts?.(data.counts);
    addLog('[program-renderer] the compositor stopped answering and is replaced; the last picture stays on air.');
    compositor.end();
    compositor = connectCompositor();
  };
  const stopFollowing = onContentChange(describeSoon);

  return {
    hasViews: () => views.size > 0,
    addView: (shape: ViewShape, target: ViewTarget, onCounts?: (counts: ViewCounts) => void) => {
      const id = ++lastView;
      views.set(id, { shape, onCounts });
      const port = target.role === 'viewer' ? target.port : pace(target.frames);
      tellOutlet({ kind: 'add', id, shape, fromRevision: revision + 1, role: target.role, port }, [port]);
      describeSoon();
      return {
        reshape: (next: ViewShape) => {
          if (!views.has(id)) return;
          views.set(id, { shape: next, onCounts });
          tellOutlet({ kind: 'reshape', id, shape: next });
          describeSoon();
        },
        recordSent: (entry: SentVideo, maxKbps: number) => tellOutlet({ kind: 'sent', id, entry, maxKbps }),
        remove: () => {
          views.delete(id);
          tellOutlet({ kind: 'remove', id });
          describeSoon();
        },
      };
    },
    end: () => {
      stopFollowing();
      views.clear();
      pictures.keepOnly([]);
      compositor.end();
      painter.terminate();
      outlet.onmessage = null;
      outlet.terminate();
      pacer.terminate();
    },
  };
};
export type Pipeline = ReturnType<typeof startPipeline>;
