import { Check, RefreshCw, TriangleAlert } from 'lucide-react';
import { Notice } from '../../../ui';
import { useStudio } from '../../runtime';

const ICONS = { degraded: TriangleAlert, recovering: RefreshCw, restored: Check };

export const RecoveryBanner = () => {
  const banner = useStudio((state) => state.recoveryBanner);
  if (!banner) return null;
  const { phase, message, attempt, maxAttempts } = banner;
  // The first sentence says what happened, and becomes the title.
  const [headline, ...more] = message.split(/(?<=\.) /);
  const count = attempt ? ` (attempt ${attempt}/${maxAttempts})` : '';
  return (
    <Notice
      icon={ICONS[phase]}
      tally={phase === 'restored' ? undefined : 'alert'}
      title={headline}
      text={more.join(' ') + count}
    />
  );
};
