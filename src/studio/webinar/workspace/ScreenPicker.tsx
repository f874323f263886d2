/*
 * Hands the screen chooser the ways in which the stage can show a screen. Both the reasons for
 * disabling a view and the preselected one are worked out as if a screen were already shared and
 * came first, because the new share has not started yet at this point.
 */
import { useStore } from '../../../store';
import { ScreenPickerHost } from '../../capture';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import type { ShareView } from '../settings';
import { SHARE_VIEWS, whyNoShareView } from '../stage/options';
import { lookOf } from './looks';

const StagePicker = () => {
  const { settings, stage, actions } = useWebinar();
  const asked = useStore(settings, (now) => now);
  const present = useStore(stage.onStage, (now) => now);
  const options = SHARE_VIEWS.map(({ id, label }) => {
    const reason = whyNoShareView(id, present.peopleCount, true);
    return { value: id, label, isDisabled: reason !== '', ...(reason && { hint: reason }) };
  });
  return (
    <ScreenPickerHost
      views={{
        options,
        value: lookOf({ ...asked, screenFirst: true }, { ...present, isScreenShared: true }),
        // The `false` keeps a spotlight as it is, since no view in this list is offered as one
        // that ends it.
        onStart: (view) => (view ? actions.showLook(view as ShareView, false) : actions.showNewScreen()),
      }}
    />
  );
};

/** Chooses a screen to share. In a webinar, it also offers how the stage shows it. */
export const ScreenPicker = () =>
  useStudio((state) => state.system === 'varbinar') ? <StagePicker /> : <ScreenPickerHost />;
