import { VideoOff } from 'lucide-react';
import { useState } from 'react';
import { PassingNotice } from '../../../ui';
import { guestNameOf, isAdmitted, isContributor } from '../../remote';
import { useStudio } from '../../runtime';

/** Warns that a guest on Vero has their camera off. */
export const CameraOffNotice = () => {
  const relay = useStudio(({ relays }) =>
    relays.find(
      (one) => isContributor(one) && isAdmitted(one) && one.stage === 'program' && one.contributorVideoMuted === true,
    ),
  );
  const [closedId, setClosedId] = useState('');
  // Show the notice again when the same guest turns the camera off another time.
  if (closedId && closedId !== relay?.id) setClosedId('');
  if (!relay || relay.id === closedId) return null;
  return (
    <PassingNotice
      key={relay.id}
      icon={VideoOff}
      title="Camera stayed off"
      text={
        <>
          <bdi>{guestNameOf(relay) || 'A guest'}</bdi> is on air with their camera off. Their audio is unaffected.
        </>
      }
      onDismiss={() => setClosedId(relay.id)}
    />
  );
};
