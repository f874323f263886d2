import { Check, RefreshCw, TriangleAlert } from 'lucide-react';
import { Notice } from '../../../ui';
import { useStudio } from '../../runtime';

const ICONS = { degraded: TriangleAlert, recovering: RefreshCw, restored: Check };

/** The first sentence says what happened, and becomes the title. The full stops of a quoted answer do not end it. */
export const splitHeadline = (message: string): [headline: string, more: string] => {
  const [, headline = message, more = ''] = /^((?:“[^”]*”|[^“])*?\.) (.*)$/s.exec(message) ?? [];
  return [headline, more];
};

export const RecoveryBanner = () => {
  const banner = useStudio((state) => state.recoveryBanner);
  if (!banner) return null;
  const { phase, message, attempt, maxAttempts } = banner;
  const [headline, more] = splitHeadline(message);
  const count = attempt ? ` (attempt ${attempt}/${maxAttempts})` : '';
  return (
    <Notice
      icon={ICONS[phase]}
      tally={phase === 'restored' ? undefined : 'alert'}
      title={headline}
      text={more + count}
    />
  );
};
