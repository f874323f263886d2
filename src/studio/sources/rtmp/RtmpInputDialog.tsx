/*
 * Draws the RTMP dialog from one relay: a picture or a note, a status lamp, and the server and
 * stream key with copy buttons. The parent owns the relay and performs the actions; the only state
 * here is whether the key is shown, whether the renewal question is open, and the short note after
 * a copy. The dialog also renders before the relay exists, with empty values and disabled buttons.
 */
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
  'Your encoder disconnects until you enter the new key. The input also leaves your scenes; add it again.';

/** Hides the key. Its length shows only between 12 and 28 characters. */
const hidden = (key: string): string => (key ? '•'.repeat(Math.min(28, Math.max(12, key.length))) : '');
const isOnThisComputer = (server: string): boolean =>
  ['127.0.0.1', 'localhost'].includes(URL.parse(server)?.hostname ?? '');
const nothing = () => {};

/**
 * `value` is what gets copied and `shown` is what the field displays, so a masked key is still
 * copied in full.
 */
type CredentialProps = { label: string; value: string; shown?: string; children?: ReactNode };

/** A value that the operator copies into the encoder. */
const Credential = ({ label, value, shown = value, children }: CredentialProps) => {
  const [note, setNote] = useState('');
  const copy = async () => {
    // Both outcomes become a label, so a refused copy shows as a note and does not reject.
    const told = await copyTextToClipboard(value).then(
      () => 'OK',
      () => 'Not copied',
    );
    setNote(told);
    // The third argument is passed on to `setNote`: the note empties after 1200 ms and the button
    // reads "Copy" again.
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
  /** Undefined until the service has created the input. */
  input: GuestRelay | undefined;
  /** The encoder's picture, once it arrives. */
  picture: ReactNode;
  /**
   * Runs at once for an unused input, or after the operator confirms.
   */
  onRenewKey: () => void;
  onAdd: () => void;
  onClose: () => void;
};

/**
 * "Add" works only while the input is ready and not yet added. Renewing the key asks first if the
 * input is ready or added, because either an encoder or a scene would lose it; otherwise the new
 * key is requested directly.
 */
export const RtmpInputDialog = ({ input, picture, onRenewKey, onAdd, onClose }: RtmpInputDialogProps) => {
  const [isKeyShown, setKeyShown] = useState(false);
  const [isAsking, setAsking] = useState(false);
  // The defaults cover the time before the input exists: empty strings disable the copy and renew
  // buttons, and false keeps "Add" disabled.
  const { inputReady = false, activated = false, streamKey = '', ingestServerUrl = '', subscribeError } = input ?? {};
  const status = input ? rtmpInputStatusText(input) : 'Getting server and key…';
  // The note in place of the picture prefers an error, then the hint to add the input, then the
  // plain status. An error also hides a picture that has arrived.
  const words = subscribeError || (inputReady && !activated ? 'Input is ready to add to Preview' : status);
  return (
    <SourceDialogShell
      title="RTMP input"
      description="Enter this server and stream key in OBS (Settings, Stream, Custom) or another encoder. When its picture arrives, add it to Preview."
      bodyClassName="rtmp-input"
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Close</Button>
          <Button kind="main" disabled={!inputReady || activated} onClick={onAdd}>
            {activated ? 'Added' : 'Add'}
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
      {isOnThisComputer(ingestServerUrl) && <p className="note">For encoders on this computer</p>}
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
      <p className="note">A new stream key replaces the old one.</p>
      <AppModal
        open={isAsking}
        title="Create a new stream key?"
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
