/*
 * Draws the operator as a person in the list. Name and picture come from the signed-in user, the
 * microphone and camera keys from useHost, and the chip and the single menu entry from
 * useSpotlight under the fixed id HOST. The ⋮ button and a right-click on the row open the same
 * menu.
 */
import { Camera, CameraOff, EllipsisVertical, Mic, MicOff } from 'lucide-react';
import { Chip, IconButton, Row, RowKeys, useMenu } from '../../../ui';
import { displayNameOf } from '../../account';
import { useStudio } from '../../runtime';
import { HOST } from '../stage/choices';
import { PersonFace } from './PersonFace';
import { useSpotlight } from './spotlight';
import { useHost } from './useHost';

/** The operator's own row. */
export const HostRow = () => {
  // An empty or missing display name becomes "You", so the row, the picture and the "Manage …"
  // label have something to show.
  const name = useStudio((state) => displayNameOf(state.user)) || 'You';
  const pictureUrl = useStudio((state) => state.user?.pictureURL) ?? null;
  const { isMicOn, isCameraOn, micLabel, cameraLabel, toggleMic, toggleCamera } = useHost();
  const { badge, isTalking, entry } = useSpotlight(HOST);
  const { buttonProps, openAtPointer, menu } = useMenu(name, [entry]);
  return (
    <Row
      className="person"
      picture={<PersonFace name={name} pictureUrl={pictureUrl} />}
      name={name}
      more="You"
      onContextMenu={openAtPointer}
    >
      <Chip isLit={isTalking}>{badge || 'HOST'}</Chip>
      <RowKeys>
        <IconButton icon={isMicOn ? Mic : MicOff} isOn={isMicOn} label={micLabel} onClick={toggleMic} />
        <IconButton
          icon={isCameraOn ? Camera : CameraOff}
          isOn={isCameraOn}
          label={cameraLabel}
          onClick={toggleCamera}
        />
        <IconButton icon={EllipsisVertical} label={`Manage ${name}`} {...buttonProps} />
      </RowKeys>
      {menu}
    </Row>
  );
};
