import { useStore } from '../../store';
import { useFeeds } from '../feeds';
import { useProgram } from '../program';
import { useStudio } from '../runtime';
import { useContributor } from './createContributor';

/** Why Studio cannot join now; an empty text if it can. Updates when the picture or its sources change. */
export const useRefusal = (isOwnPhone: boolean): string => {
  const { refusal } = useContributor();
  useStore(useProgram().onAir, ({ composition }) => composition);
  useStore(useFeeds().sources, (sources) => sources);
  return useStudio(() => refusal(isOwnPhone));
};
