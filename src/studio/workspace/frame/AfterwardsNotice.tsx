/*
 * Shows a dismissible notice for a registration gate other than 'studio', with its title and text
 * looked up by the gate's value.
 */
import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import type { RegistrationGate } from '../../../features/auth/session/registrationGate';
import { Notice } from '../../../ui';

const STAYS = 'Studio stays open until your broadcast and recording end.';
const ASKED = {
  logout: { title: 'You will have to sign in again', text: `Your session has ended. ${STAYS}` },
  otp: { title: 'Confirm your account', text: 'Studio asks for your code the next time you open it.' },
  complete: { title: 'Your profile is not complete', text: `You can complete it afterwards. ${STAYS}` },
};

/** Announces a question that has to wait until the show is over. */
export const AfterwardsNotice = ({ asks }: { asks: RegistrationGate }) => {
  // Holds the dismissed gate instead of a boolean. After 'otp' is dismissed, a change to 'logout'
  // is announced again, while 'otp' itself stays hidden.
  const [closed, setClosed] = useState<RegistrationGate>();
  if (asks === 'studio' || asks === closed) return null;
  return <Notice icon={KeyRound} tally="alert" {...ASKED[asks]} onDismiss={() => setClosed(asks)} />;
};
