/*
 * Draws the middle panel: a bar that tells who receives the picture, the canvas with the floats
 * over it, and a foot with names and camera controls. The panel keeps no state of its own. Its
 * parts subscribe separately to the Studio state, the webinar settings, `stage.onStage` for what
 * is there now and `stage.choices` for what the host picked. Buttons go through `actions`, and the
 * result comes back through those stores. Gallery mode replaces the look's name in the bar and the
 * controls in the foot together.
 */
import { ChevronLeft, ChevronRight, Grid2x2, Mic, MicOff } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from '../../../store';
import { Button, Chip, IconButton, type Tally } from '../../../ui';
import { displayNameOf } from '../../account';
import { isRoomReached, isWebinarOpen, leadsProduction } from '../../guests';
import { isOnAir, type StudioState, useStudio } from '../../runtime';
import { Floats } from '../chat/Floats';
import { useWebinar } from '../createWebinar';
import { useHost } from '../people/useHost';
import { PAGE_SIZE } from '../stage/cast';
import { listLooks, lookOf } from './looks';

/**
 * The first match wins. A lost room is reported even during a broadcast, and being on air hides
 * whether the room is open. The last two texts apply to an open room off air and depend on whether
 * this computer leads.
 */
const whoSees = (state: StudioState): string => {
  if (!isRoomReached(state)) return 'The room sees and hears nothing. Reconnecting…';
  if (isOnAir(state)) return 'Vero on your destinations';
  if (!isWebinarOpen(state)) return 'Rehearsal - only you see this';
  return leadsProduction(state)
    ? 'The room sees this stage'
    : 'The room sees this stage only if your other computer fails';
};
/**
 * Checks in the same order as `whoSees`, so the colour of the chip fits its text. Without a tally
 * the chip is not lit.
 */
const tallyOf = (state: StudioState): Tally | undefined => {
  if (!isRoomReached(state)) return 'alert';
  return isOnAir(state) ? 'air' : undefined;
};

/**
 * Names what the stage really shows, which can differ from the setting: with the gallery layout
 * and one person, `lookOf` returns the speaker look.
 */
const LookName = () => {
  const { settings, stage } = useWebinar();
  const isGallery = useStore(stage.choices, ({ gallery }) => gallery.isOn);
  const asked = useStore(settings, (now) => now);
  const present = useStore(stage.onStage, (now) => now);
  const shown = lookOf(asked, present);
  // Passing `false` for the spotlight is enough here, because it affects hints and disabled states
  // but not labels.
  const name = listLooks(asked, present, false).find(({ value }) => value === shown)?.label;
  return <span className="legend">{isGallery ? 'All cameras' : name}</span>;
};

/** The names of the host and the main speaker. */
const Names = () => {
  const { settings, stage } = useWebinar();
  // An empty name also falls back to "You", which `??` would not do.
  const hostName = useStudio((state) => displayNameOf(state.user)) || 'You';
  const { isMicOn } = useHost();
  const hasNames = useStore(settings, ({ stage: { showNames } }) => showNames);
  const { mainSpeakerName, bigPersonId } = useStore(stage.onStage, (now) => now);
  // Tells why this person is big. The host's pin is checked first, so somebody who is pinned and
  // also talking counts as pinned. If neither fits, the text is empty and nothing is drawn.
  const why = useStore(stage.choices, ({ mainSpeakerId, talkingId }) => {
    if (mainSpeakerId === bigPersonId) return 'pinned by host';
    return talkingId === bigPersonId ? 'talking now' : '';
  });
  return (
    <>
      {hasNames && (
        <Chip icon={isMicOn ? Mic : MicOff}>
          <span className="cut" dir="auto">
            {hostName}
          </span>{' '}
          Host
        </Chip>
      )}
      {mainSpeakerName && (
        <Chip>
          Main speaker{' '}
          <span className="cut" dir="auto">
            {mainSpeakerName}
          </span>
        </Chip>
      )}
      {mainSpeakerName && why && <span className="legend">{why}</span>}
    </>
  );
};

/**
 * Pages count from 0 in the store and from 1 on the screen, so the arrows stop at 0 and `pages -
 * 1`.
 */
const Pages = () => {
  const { stage, actions } = useWebinar();
  const { openCameras, galleryPage: page, galleryPages: pages } = useStore(stage.onStage, (now) => now);
  // The last page can be partly filled. If a page held 9, then 20 open cameras would leave min(9,
  // 20 - 18) = 2 on page 2.
  const shown = Math.min(PAGE_SIZE, openCameras - page * PAGE_SIZE);
  return (
    <>
      <span className="legend">
        {shown} of {openCameras} open cameras
      </span>
      {pages > 1 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields.
        <span className="stage-foot__pages" role="group" aria-label="Camera pages">
          <IconButton
            icon={ChevronLeft}
            label="Previous cameras"
            disabled={page === 0}
            onClick={() => actions.setGalleryPage(page - 1)}
          />
          {page + 1} / {pages}
          <IconButton
            icon={ChevronRight}
            label="Next cameras"
            disabled={page === pages - 1}
            onClick={() => actions.setGalleryPage(page + 1)}
          />
        </span>
      )}
    </>
  );
};

const Cameras = () => {
  const { stage, actions } = useWebinar();
  const isGallery = useStore(stage.choices, ({ gallery }) => gallery.isOn);
  const inSpotlight = useStore(stage.choices, ({ spotlight }) => spotlight.length);
  const count = useStore(stage.onStage, ({ openCameras }) => openCameras);
  // Blocks the way into the gallery with fewer than two cameras, but never the way out: if cameras
  // close while it is on, the host can still go back to the layout.
  const isMissing = !isGallery && count < 2;
  return (
    <>
      {isGallery && <Pages />}
      {!isGallery && inSpotlight > 0 && (
        <Button size="s" data-tip="Everybody back on the stage" onClick={actions.clearSpotlight}>
          Remove spotlight · {inSpotlight}
        </Button>
      )}
      <Button
        size="s"
        icon={Grid2x2}
        aria-pressed={isGallery}
        disabled={isMissing}
        data-tip={isMissing ? 'Needs two open cameras' : undefined}
        onClick={actions.toggleGallery}
      >
        {isGallery ? 'Back to layout' : `All cameras${count > 0 ? ` · ${count}` : ''}`}
      </Button>
    </>
  );
};

type StagePanelProps = {
  /** The controls that every canvas has in its bar. */
  controls: ReactNode;
  /** The canvas. */
  children: ReactNode;
};

/** The stage as the audience sees it. Only their reactions appear over the picture. */
export const StagePanel = ({ controls, children }: StagePanelProps) => {
  const tally = useStudio(tallyOf);
  return (
    <section className="panel webinar-stage" aria-label="Stage view">
      <header className="panel__bar webinar-stage__bar">
        <Chip tally={tally} isLit={tally !== undefined}>
          {useStudio(whoSees)}
        </Chip>
        <LookName />
        {controls}
      </header>
      <div className="webinar-stage__view">
        {children}
        <Floats />
      </div>
      <footer className="stage-foot">
        <Names />
        <span className="grow" />
        <Cameras />
      </footer>
    </section>
  );
};
