import { Server, TriangleAlert } from 'lucide-react';
import { Chip, Lamp, Row, Spinner, TwitchMark, YouTubeMark } from '../ui';

/** Rows of a list: one destination on air, and two in trouble. */
export const BusyDestinations = () => (
  <>
    <Row
      className="dest"
      icon={YouTubeMark}
      iconSize="l"
      name="Harbour Nights"
      more="YouTube · 742 watching"
      tally="air"
    >
      <Chip isBare tally="air">
        <Lamp tally="air" />
        Vero
      </Chip>
    </Row>
    <Row className="dest" icon={TwitchMark} iconSize="l" name="harbournights" more="Twitch · attempt 2" tally="alert">
      <Chip isBare tally="alert">
        <Spinner />
        Reconnecting
      </Chip>
    </Row>
    <Row
      className="dest"
      icon={Server}
      iconSize="l"
      name="Town hall screen"
      more="Custom RTMP · check the stream key"
      tally="alert"
    >
      <Chip isLit tally="alert" icon={TriangleAlert}>
        Failed
      </Chip>
    </Row>
  </>
);
