/*
 * Lets the host choose how the stage looks and how people get in, and lists the sources and the
 * agenda. The controls show what the stores hold and send each change to an action, so a switch
 * moves when its store does. The sections scroll together, while the agenda stays below them
 * outside the scrolling part.
 */
import { Columns2, Grid2x2, Monitor, PanelBottom, PictureInPicture2, Plus, SquareUser } from 'lucide-react';
import { useStore } from '../../../store';
import { IconButton, type IconDrawing, Segments } from '../../../ui';
import { useStudioUi, useStudioUiState } from '../../selection';
import { SourcesPanel, useSourceDialogs } from '../../sources';
import { Agenda } from '../agenda/Agenda';
import { useWebinar } from '../createWebinar';
import { EntrySwitch, MeetingSwitch } from '../room/EntrySwitch';
import { SwitchRow } from '../room/SwitchRow';
import { STAGE_TOGGLES } from '../stage/options';
import { type Look, listLooks, lookOf } from './looks';
import { Section } from './Section';

/**
 * The type demands an icon for each layout and each share view, so a new one without an entry here
 * does not compile.
 */
const ICONS: Record<Look['value'], IconDrawing> = {
  gallery: Grid2x2,
  speaker: SquareUser,
  'side-by-side': Columns2,
  'screen-only': Monitor,
  'screen-you': PictureInPicture2,
  'screen-under': PanelBottom,
};

/**
 * While all cameras are shown, no segment is selected, because that mode lies over the chosen
 * layout. Otherwise the selected segment is the look in effect: if the setting is `screen-you` and
 * nobody is on stage, it is `screen-only`.
 */
const Looks = () => {
  const { settings, stage, actions } = useWebinar();
  const asked = useStore(settings, (now) => now);
  const present = useStore(stage.onStage, (now) => now);
  const hasSpotlight = useStore(stage.choices, ({ spotlight }) => spotlight.length > 0);
  const isGallery = useStore(stage.choices, ({ gallery }) => gallery.isOn);
  // The same list feeds the buttons and the handler below. The handler looks up `endsSpotlight` in
  // it, so a press does what the hint of that button announced.
  const looks = listLooks(asked, present, hasSpotlight);
  return (
    <Segments
      label="Stage layout"
      className="looks"
      options={looks.map((look) => ({ ...look, icon: ICONS[look.value] }))}
      value={isGallery ? null : lookOf(asked, present)}
      onChange={(value) =>
        actions.showLook(
          value,
          looks.some((look) => look.value === value && look.endsSpotlight),
        )
      }
      isChosenByPress
    />
  );
};

/**
 * The ids in `STAGE_TOGGLES` are keys of the `stage` settings, so a toggle listed there gets its
 * row here without further code.
 */
const StageSwitches = () => {
  const { settings, actions } = useWebinar();
  const toggles = useStore(settings, ({ stage }) => stage);
  return STAGE_TOGGLES.map(({ id, label }) => (
    <SwitchRow key={id} label={label} isOn={toggles[id]} onChange={() => actions.toggleStage(id)} />
  ));
};

/**
 * The selected source lives in the shared Studio UI state, not in this panel, so other parts that
 * read it see the same selection.
 */
const Sources = () => (
  <SourcesPanel selected={useStudioUiState((ui) => ui.selectedElement)} onSelect={useStudioUi().setSelectedElement} />
);

/** The panel on the left: layout, stage, entry, sources and agenda. */
export const StageRail = () => {
  // The dialog is opened from the head of the section, which stays visible when the section is
  // folded.
  const { openAddSource } = useSourceDialogs().actions;
  return (
    <section className="panel stage-rail" aria-label="Stage">
      <div className="stage-rail__sections scroll">
        <Section id="layout" title="Layout" what="layouts">
          <Looks />
        </Section>
        <Section id="stage" title="Stage" what="stage settings">
          <StageSwitches />
        </Section>
        <Section id="entry" title="Entry" what="entry settings">
          <EntrySwitch name="waitingRoom" label="Waiting room" />
          <EntrySwitch name="joinMuted" label="Guests join muted" />
          <EntrySwitch
            name="audienceSeesVero"
            label="Vero from destinations"
            hint="Comments from YouTube, Twitch and the other live destinations appear in the guests' chat."
          />
          <MeetingSwitch />
        </Section>
        <Section
          id="sources"
          title="Sources"
          what="sources"
          head={<IconButton icon={Plus} label="Add source" onClick={openAddSource} />}
        >
          <Sources />
        </Section>
      </div>
      <Agenda />
    </section>
  );
};
