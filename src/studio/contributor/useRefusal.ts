import { useStore } from '../../store';
import { useFeeds } from '../feeds';
import { useProgram } from '../program';
import { useStudio } from '../runtime';
import { useContributor } from './createContributor';

/** Why nothing can be sent now; empty when something can. It follows what the operator does to the picture. */
export const useRefusal = (isOwnPhone: boolean): string => {
  const { refusal } = useContributor();
  useStore(useProgram().onAir, ({ composition }) => composition);
  useStore(useFeeds().sources, (sources) => sources);
  return useStudio(() => refusal(isOwnPhone));
};
