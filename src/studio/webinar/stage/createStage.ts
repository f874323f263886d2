import { createStore } from '../../../store';
import { createStageChoices, type PersonId } from './choices';

/** What the stage shows now, for the controls around it. */
export type OnStage = {
  /** Those who are seen now, and those who would be without the spotlight. */
  peopleCount: number;
  everyoneCount: number;
  /** A screen is shared, whether the stage shows it or has put it aside. */
  isScreenShared: boolean;
  /** Who has the big tile. */
  bigPersonId: PersonId | null;
  /** The same, when it is a guest. */
  mainSpeakerName: string;
  /** How many cameras are open, and on how many pages they are. */
  openCameras: number;
  galleryPages: number;
};

const EMPTY_STAGE: OnStage = {
  ...{ peopleCount: 0, everyoneCount: 0, isScreenShared: false, bigPersonId: null, mainSpeakerName: '' },
  ...{ openCameras: 0, galleryPages: 1 },
};

export const createStage = () => {
  const choices = createStageChoices();
  const onStage = createStore<OnStage>(EMPTY_STAGE);
  return { choices: choices.store, onStage, actions: choices.actions };
};
