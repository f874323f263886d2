import { Copy, Eye, EyeOff, RotateCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  AppModal,
  Button,
  Chip,
  copyTextToClipboard,
  IconButton,
  Lamp,
  SourceDialogShell,
  TextField,
} from '../../../ui';
import { type GuestRelay, rtmpInputStatusText } from '../../remote';

const SHOWS_COPIED_MS = 1200;
const RENEWAL =
  'The encoder is cut off until you give it the new key, and the input leaves every scene until you add it again.';

/** Says nothing of how long the key is. */
const hidden = (key: string): string => (key ? '•'.repeat(Math.min(28, Math.max(12, key.length))) : '');
const nothing = () => {};

type CredentialProps = { label: string; value: string; shown?: string; children?: ReactNode };

/** What the operator takes from here into the encoder. */
const Credential = ({ label, value, shown = value, children }: CredentialProps) => {
  const [note, setNote] = useState('');
  const copy = async () => {
    const told = await copyTextToClipboard(value).then(
      () => 'OK',
      () => 'Not copied',
    );
    setNote(told);
    setTimeout(setNote, SHOWS_COPIED_MS, '');
  };
  return (
    <div className="rtmp-input__credential">
      <TextField label={label} readOnly spellCheck={false} value={shown} onChange={nothing} />
      {children}
      <Button icon={Copy} disabled={!value} aria-label={`Copy ${label}`} onClick={copy}>
        {note || 'Copy'}
      </Button>
    </div>
  );
};

type RtmpInputDialogProps = {
  /** Nothing until the service has given one. */
  input: GuestRelay | undefined;
  /** What arrives, once there is a picture. */
  picture: ReactNode;
  onRenewKey: () => void;
  onAdd: () => void;
  onClose: () => void;
};

export const RtmpInputDialog = ({ input, picture, onRenewKey, onAdd, onClose }: RtmpInputDialogProps) => {
  const [isKeyShown, setKeyShown] = useState(false);
  const [isAsking, setAsking] = useState(false);
  const { inputReady = false, activated = false, streamKey = '', ingestServerUrl = '', subscribeError } = input ?? {};
  const status = input ? rtmpInputStatusText(input) : 'Getting server and key…';
  const words = subscribeError || (inputReady ? 'Input is ready to add to Preview' : status);
  return (
    <SourceDialogShell
      title="OBS RTMP Input"
      description="Paste the Server and Stream Key into OBS Settings - Stream - Custom. When input is detected, add it to Preview as a regular source."
      bodyClassName="rtmp-input"
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button kind="main" disabled={!inputReady || activated} onClick={onAdd}>
            {activated ? 'ADDED' : 'ADD'}
          </Button>
        </>
      }
    >
      <div className="rtmp-input__picture">{(!subscribeError && picture) || <p className="note">{words}</p>}</div>
      <Chip isBare>
        <Lamp isOn={inputReady} />
        <span role="status">{status}</span>
      </Chip>
      <Credential label="Server" value={ingestServerUrl} />
      <Credential label="Stream Key" value={streamKey} shown={isKeyShown ? streamKey : hidden(streamKey)}>
        <IconButton
          size="l"
          icon={isKeyShown ? EyeOff : Eye}
          label={isKeyShown ? 'Hide Stream Key' : 'Show Stream Key'}
          onClick={() => setKeyShown(!isKeyShown)}
        />
        <IconButton
          size="l"
          icon={RotateCw}
          label="Regenerate Stream Key"
          disabled={!streamKey}
          onClick={() => (inputReady || activated ? setAsking(true) : onRenewKey())}
        />
      </Credential>
      <p className="note">
        Refresh creates a new Stream Key and invalidates the previous one. Preview appears once VarNelo receives the
        picture for this third-party input.
      </p>
      <AppModal
        open={isAsking}
        title="Create a new Stream Key?"
        text={RENEWAL}
        acceptText="Create a new key"
        declineText="Cancel"
        acceptKind="danger"
        onConfirm={() => {
          setAsking(false);
          onRenewKey();
        }}
        onCancel={() => setAsking(false)}
      />
    </SourceDialogShell>
  );
};
