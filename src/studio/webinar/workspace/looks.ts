import type { ShareView, StageLayout, WebinarSettings } from '../settings';
import type { OnStage } from '../stage/cast';
import { SHARE_VIEWS, STAGE_LAYOUTS, whyNoLayout, whyNoShareView } from '../stage/options';

/** A choice for the stage: a layout of people, or a way to show a screen. */
export type Look = {
  value: StageLayout | ShareView;
  label: string;
  isDisabled: boolean;
  hint: string;
  /** It needs more people than are in the spotlight, so choosing it ends the spotlight. */
  endsSpotlight: boolean;
};

const SCREEN_ASIDE = 'Puts the shared screen aside - a screen layout brings it back';
const EVERYBODY_BACK = 'Removes the spotlight - everybody back on the stage';

type Asked = Pick<WebinarSettings, 'layout' | 'shareView' | 'screenFirst'>;
type Present = Pick<OnStage, 'peopleCount' | 'everyoneCount' | 'isScreenShared'>;

const isScreenFirst = (asked: Asked, { isScreenShared }: Present): boolean => isScreenShared && asked.screenFirst;

/** Lists all looks, also those that are not possible now, so that the buttons never move under the pointer. */
export const listLooks = (asked: Asked, present: Present, hasSpotlight: boolean): Look[] => {
  const { peopleCount, everyoneCount, isScreenShared } = present;
  const look = (choice: Pick<Look, 'value' | 'label'>, whyNot: (count: number) => string, tip = ''): Look => {
    const reason = whyNot(peopleCount);
    const endsSpotlight = reason !== '' && hasSpotlight && whyNot(everyoneCount) === '';
    const hint = endsSpotlight ? EVERYBODY_BACK : reason || tip;
    return { ...choice, hint, endsSpotlight, isDisabled: reason !== '' && !endsSpotlight };
  };
  const tip = isScreenFirst(asked, present) ? SCREEN_ASIDE : '';
  return [
    ...STAGE_LAYOUTS.map(({ id, label }) => look({ value: id, label }, (count) => whyNoLayout(id, count), tip)),
    ...SHARE_VIEWS.map(({ id, label }) =>
      look({ value: id, label }, (count) => whyNoShareView(id, count, isScreenShared)),
    ),
  ];
};

/** The look that the stage has now. It differs from the chosen one if that needs more people than there are. */
export const lookOf = (asked: Asked, present: Present): Look['value'] => {
  const { layout, shareView } = asked;
  const { peopleCount, isScreenShared } = present;
  if (isScreenFirst(asked, present))
    return whyNoShareView(shareView, peopleCount, isScreenShared) ? 'screen-only' : shareView;
  return whyNoLayout(layout, peopleCount) ? 'speaker' : layout;
};
