import { KeyRound } from 'lucide-react';
import { useState } from 'react';
import type { RegistrationGate } from '../../../features/auth/session/registrationGate';
import { Notice } from '../../../ui';

const STAYS = 'The Studio stays open until you are off air and no recording runs.';
const ASKED = {
  logout: { title: 'You will have to sign in again', text: `Your session has ended. ${STAYS}` },
  otp: { title: 'Your account waits for a code', text: 'You will be asked for it when the Studio starts next.' },
  complete: { title: 'Your profile is not complete', text: `You will be asked for the rest afterwards. ${STAYS}` },
};

/** What the operator would be asked for at once, were nothing on air. */
export const AfterwardsNotice = ({ asks }: { asks: RegistrationGate }) => {
  const [closed, setClosed] = useState<RegistrationGate>();
  if (asks === 'studio' || asks === closed) return null;
  return <Notice icon={KeyRound} tally="alert" {...ASKED[asks]} onDismiss={() => setClosed(asks)} />;
};
