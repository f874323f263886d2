/*
 * Names the first admitted guest who is on the program with their camera off, until the operator
 * closes the notice or the guest no longer matches.
 */
import { VideoOff } from 'lucide-react';
import { PassingNotice } from '../../../ui';
import { guestNameOf, isAdmitted, isContributor } from '../../remote';
import { useOpenMatters, useStudio } from '../../runtime';

/** Warns that a guest on Vero has their camera off. */
export const CameraOffNotice = () => {
  const relay = useStudio(({ relays }) =>
    relays.find(
      (one) => isContributor(one) && isAdmitted(one) && one.stage === 'program' && one.contributorVideoMuted === true,
    ),
  );
  // Called before the early return, with an empty list if nobody matches, because hooks must run
  // in the same order at every render.
  const { open, close } = useOpenMatters('camera-off', relay ? [relay.id] : []);
  if (!relay || open.length === 0) return null;
  return (
    <PassingNotice
      key={relay.id}
      icon={VideoOff}
      title="Camera is off"
      text={
        <>
          <bdi>{guestNameOf(relay) || 'A guest'}</bdi> is on air with their camera off. Their audio is unaffected.
        </>
      }
      onDismiss={close}
    />
  );
};
