/*
 * Shows how many people are watching while the Studio is on air, and nothing at other times.
 */
import { Eye } from 'lucide-react';
import { Icon } from '../../../ui';
import { totalViewers } from '../../destinations';
import { useStudio } from '../../runtime';

/** For the panel's bar: the number of viewers. */
export const Watching = () => {
  // Undefined stands for "not on air" and hides the number. A show with 0 viewers still displays
  // 0.
  const count = useStudio((state) => (state.isVero ? totalViewers(state.viewCount) : undefined));
  if (count === undefined) return null;
  return (
    <span className="watching" title="Viewers now">
      <Icon of={Eye} />
      {count.toLocaleString()}
    </span>
  );
};
