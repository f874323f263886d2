import { Icon, type IconDrawing } from '../../../ui';

type LayerNoticeProps = { icon: IconDrawing; title: string; text?: string; isAlert?: boolean; label?: string };

/** Takes the place of a missing picture. Only the operator sees it. */
export const LayerNotice = ({ icon, title, text, isAlert = false, label }: LayerNoticeProps) => (
  <div className="layer__notice" role="status" aria-label={label} data-tally={isAlert ? 'alert' : undefined}>
    <p className="layer__title">
      <Icon of={icon} />
      <span className="cut">{title}</span>
    </p>
    {text && <p className="note">{text}</p>}
  </div>
);
