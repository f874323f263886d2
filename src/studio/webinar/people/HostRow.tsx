import { Camera, CameraOff, EllipsisVertical, Mic, MicOff } from 'lucide-react';
import { Chip, IconButton, Row, RowKeys, useMenu } from '../../../ui';
import { displayNameOf } from '../../account';
import { ownCameraOf } from '../../composition';
import { useStudio } from '../../runtime';
import { MICROPHONE_CHANNEL, useSound } from '../../sound';
import { useWebinar } from '../createWebinar';
import { HOST } from '../stage/choices';
import { PersonFace } from './PersonFace';
import { useSpotlight } from './spotlight';

/** The operator, who is always in the room. */
export const HostRow = () => {
  const name = useStudio((state) => displayNameOf(state.user)) || 'You';
  const pictureUrl = useStudio((state) => state.user?.pictureURL) ?? null;
  const isMicOn = useStudio(({ channels }) => channels[MICROPHONE_CHANNEL]?.muted === false);
  const hasCamera = useStudio(({ cameraSources }) => cameraSources.length > 0);
  const isCameraOn = useStudio((state) => ownCameraOf(state) !== undefined);
  const { updateChannel } = useSound().actions;
  const { toggleOwnCamera } = useWebinar().actions;
  const spotlight = useSpotlight(HOST);
  const { buttonProps, openAtPointer, menu } = useMenu(name, [spotlight.entry]);
  return (
    <Row
      className="person"
      picture={<PersonFace name={name} pictureUrl={pictureUrl} />}
      name={name}
      more="You"
      onContextMenu={openAtPointer}
    >
      <Chip>{spotlight.badge || 'HOST'}</Chip>
      <RowKeys>
        <IconButton
          icon={isMicOn ? Mic : MicOff}
          isOn={isMicOn}
          label={isMicOn ? 'Mute your microphone' : 'Unmute your microphone'}
          onClick={() => updateChannel(MICROPHONE_CHANNEL, { muted: isMicOn })}
        />
        {hasCamera && (
          <IconButton
            icon={isCameraOn ? Camera : CameraOff}
            isOn={isCameraOn}
            label={isCameraOn ? 'Turn off your camera' : 'Turn on your camera'}
            onClick={toggleOwnCamera}
          />
        )}
        <IconButton icon={EllipsisVertical} label={`Manage ${name}`} {...buttonProps} />
      </RowKeys>
      {menu}
    </Row>
  );
};
