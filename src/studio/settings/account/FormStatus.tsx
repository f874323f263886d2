/*
 * Defines the outcome that the settings forms pass around, with helpers for an empty and a failed
 * one, and the status line that adds an icon to errors.
 */
import { TriangleAlert } from 'lucide-react';
import { Icon } from '../../../ui';

export type Outcome = { text: string; isError?: boolean };
export const NOTHING: Outcome = { text: '' };
export const failedWith = (text: string): Outcome => ({ text, isError: true });

/** Shows the outcome of the last press, beside its button. */
export const FormStatus = ({ outcome: { text, isError } }: { outcome: Outcome }) => (
  <p className="settings__outcome grow" role="status" data-tally={isError ? 'alert' : undefined}>
    {isError && <Icon of={TriangleAlert} />}
    {text}
  </p>
);
