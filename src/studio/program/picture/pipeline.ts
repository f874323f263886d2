/*
 * Turns what is on a bus into numbered states for a chain of workers, and manages the views that
 * take the result. A change, a joined or reshaped view and a loaded picture lead to
 * `describeSoon`, which queues one `describe`; that reads the content afresh, loads its pictures
 * and posts a state with its stills to the painter. Reports come back with the revision that was
 * shown and settle those who wait for it. The map of views is the shared state: it decides the
 * composed size, and it is what a replaced worker is told again.
 */
import { clockZero } from '../../../clockZero';
import type { Composition, Orientation } from '../../composition';
import { buildProgramLayers, type ChatLine, type GuestLooks } from '../../drawing';
import type { Feeds } from '../../feeds';
import type { SentVideo } from './bitrateFiller';
import type { FromCompositor, RenderState, ViewCounts, ViewShape } from './messages';
import { createPictureLibrary, type WantedPicture } from './pictureLibrary';
import { composedShape, createSceneDescriber } from './renderState';
import { startStages } from './stages';

/** The content of a bus. `orientation` is the output's. */
export type BusContent = {
  orientation: Orientation;
  composition: Composition;
  standby?: Composition;
  /** The addresses of pictures that may soon be on air. */
  soon?: readonly string[];
  take: RenderState['take'];
  chat: readonly ChatLine[];
  guests: GuestLooks;
  hasTileFrames: boolean;
};

export type PipelineGiven = {
  sources: Feeds['sources'];
  content: () => BusContent;
  onContentChange: (listener: () => void) => () => void;
  onReport: (report: Exclude<FromCompositor, { kind: 'shown' }>) => void;
  addLog: (line: string) => void;
};

/** A viewer opens a port for each outlet that serves it. A track is lost with the pacer that writes into it. */
export type ViewTarget =
  | { role: 'viewer'; openPort: () => MessagePort }
  | { role: 'published' | 'local'; frames: WritableStream<VideoFrame>; onLost: () => void };

type View = { shape: ViewShape; target: ViewTarget; onCounts?: (counts: ViewCounts) => void };

/**
 * Pictures of one scene that must be loaded from an address. A guest tile without an address adds
 * none, and a missing composition, such as an absent standby, gives an empty list.
 */
const picturesOf = (guests: GuestLooks, composition?: Composition): WantedPicture[] =>
  composition
    ? buildProgramLayers(composition, guests).flatMap((layer): WantedPicture[] => {
        if (layer.type === 'image') return [{ url: layer.url, crop: layer.crop }];
        return layer.type === 'guest-tile' && layer.url ? [{ url: layer.url }] : [];
      })
    : [];

/**
 * Makes the picture of one bus for all its views. The page only describes a scene when it changes, so no frame is lost
 * while the page is busy.
 */
export const startPipeline = ({ sources, content, onContentChange, onReport, addLog }: PipelineGiven) => {
  const views = new Map<number, View>();
  // Ids start at 1 and are not used again, so counts that arrive late for a removed view find no
  // view and are dropped.
  let lastView = 0;
  let revision = 0;
  let isDue = false;
  // An entry waits for the revision after the one that was current when it was made: asked at
  // revision 7, it waits for 8.
  let waiting: { forRevision: number; shown: () => void }[] = [];

  const describe = () => {
    // Reset before the content is read, so a change that comes during this run queues another.
    isDue = false;
    if (views.size === 0) return;
    const { orientation, composition, standby, soon = [], take, chat, guests, hasTileFrames } = content();
    const shown = picturesOf(guests, composition);
    const standing = picturesOf(guests, standby);
    // The standby's pictures are loaded along with the shown ones, but below only the shown ones
    // can hold a state back.
    pictures.load([...shown, ...standing]);
    pictures.loadLater(soon);
    // Nothing is sent and the revision stays as it is, so those who wait go on waiting. The
    // library's `onChange` queues the next attempt.
    if (pictures.areWorthWaitingFor(shown)) return;

    const shapes = [...views.values()].map(({ shape }) => shape);
    const { fps, ...size } = composedShape(shapes, orientation);
    const scenes = createSceneDescriber({ size, chat, guests, hasTileFrames, tokenOf: pictures.tokenOf });
    const scene = scenes.describe(composition);
    revision += 1;
    const isAwaited = waiting.length > 0;
    const state = { revision, size, fps, scene, standby: standby && scenes.describe(standby), take, isAwaited };
    // `stills` fills up while scenes are described, so it is sent after both the scene and the
    // standby have been through the describer.
    stages.tellPainter({ kind: 'state', state, stills: scenes.stills });
    const shownUrls = [...shown, ...standing].map(({ url }) => url);
    // Released only after the new state is posted, as the state before it may still use pictures
    // that this one does not.
    pictures.keepOnly([...shownUrls, ...soon]);
  };
  const describeSoon = () => {
    // Several changes in one piece of synchronous code make one description, which runs when that
    // code is done.
    if (!isDue) queueMicrotask(describe);
    isDue = true;
  };

  /** The view skips revisions before `fromRevision`: they were composed before it asked for its size. */
  const join = (id: number, { shape, target }: View, fromRevision: number) => {
    // Frames for a track go from the outlet to the pacer over a channel of their own: one end goes
    // to the pacer under the view's id, the other to the outlet.
    const openPacerPort = () => {
      const { port1, port2 } = new MessageChannel();
      stages.tellPacer({ kind: 'frames', id, port: port1 }, [port1]);
      return port2;
    };
    const port = target.role === 'viewer' ? target.openPort() : openPacerPort();
    stages.tellOutlet({ kind: 'add', id, shape, fromRevision, role: target.role, port }, [port]);
  };
  const drop = (id: number) => {
    views.delete(id);
    stages.tellOutlet({ kind: 'remove', id });
    describeSoon();
  };

  // Also settles entries whose own revision was passed over: a report of 9 settles those for 8 and
  // 9 and leaves the one for 10.
  const noteShown = (revision: number) => {
    const isShown = ({ forRevision }: (typeof waiting)[number]) => forRevision <= revision;
    const settled = waiting.filter(isShown);
    waiting = waiting.filter((one) => !isShown(one));
    for (const { shown } of settled) shown();
  };

  const stages = startStages({
    sources,
    onReport: (report) => (report.kind === 'shown' ? noteShown(report.revision) : onReport(report)),
    onCounts: (id, counts) => views.get(id)?.onCounts?.(counts),
    onReplaced: {
      // A new painter has no pictures, so the library starts again before the next state is
      // described.
      painter: () => {
        pictures.startAnew();
        describeSoon();
      },
      outlet: () => {
        // From revision 0, so that a new outlet serves the views with whatever is composed now,
        // without waiting for a change.
        for (const [id, view] of views) join(id, view, 0);
      },
      pacer: () => {
        // Goes over a copy. If `onLost` adds a view, iterating the map itself would reach that one
        // too and drop it at once.
        for (const [id, { target }] of [...views]) {
          if (target.role === 'viewer') continue;
          drop(id);
          target.onLost();
        }
      },
    },
    addLog,
  });
  const pictures = createPictureLibrary({
    give: (token, bitmap) => stages.tellPainter({ kind: 'picture', token, bitmap }, bitmap ? [bitmap] : []),
    onChange: describeSoon,
  });
  const stopFollowing = onContentChange(describeSoon);

  return {
    hasViews: () => views.size > 0,
    /** Resolves when the latest change is in the picture. */
    untilShown: () => new Promise<void>((shown) => waiting.push({ forRevision: revision + 1, shown })),
    addView: (shape: ViewShape, target: ViewTarget, onCounts?: (counts: ViewCounts) => void) => {
      const id = ++lastView;
      const view = { shape, target, onCounts };
      // Must be in the map before the description runs, which takes the composed size from there.
      views.set(id, view);
      // The track is posted before `join` posts the port, so the pacer knows the id when its
      // frames port comes. The stream is transferred, so the page cannot give it to a later pacer.
      if (target.role !== 'viewer')
        stages.tellPacer({ kind: 'track', id, frames: target.frames, epoch: clockZero() }, [target.frames]);
      join(id, view, revision + 1);
      describeSoon();
      return {
        reshape: (next: ViewShape) => {
          if (!views.has(id)) return;
          // Changes the object that the map holds, so both the next description and a later `join`
          // to a new outlet see the new shape.
          view.shape = next;
          stages.tellOutlet({ kind: 'reshape', id, shape: next });
          describeSoon();
        },
        recordSent: (entry: SentVideo, maxKbps: number) => stages.tellOutlet({ kind: 'sent', id, entry, maxKbps }),
        remove: () => drop(id),
      };
    },
    end: () => {
      stopFollowing();
      // With no views left, a description that is still queued returns before it posts anything to
      // the ended workers.
      views.clear();
      pictures.keepOnly([]);
      stages.end();
    },
  };
};
export type Pipeline = ReturnType<typeof startPipeline>;
