import { TriangleAlert } from 'lucide-react';
import { Icon } from '../../../ui';

export type Outcome = { text: string; isError?: boolean };
export const NOTHING: Outcome = { text: '' };
export const failedWith = (text: string): Outcome => ({ text, isError: true });

/** What has become of the last press, beside the button that was pressed. */
export const FormStatus = ({ outcome: { text, isError } }: { outcome: Outcome }) => (
  <p className="settings__outcome grow" role="status" data-tally={isError ? 'alert' : undefined}>
    {isError && <Icon of={TriangleAlert} />}
    {text}
  </p>
);
