import './program.css';
import { useEffect, useRef, useState } from 'react';
import { clamp } from '../composition';
import { useStudio } from '../runtime';
import { useProgram } from './createProgram';

const sizeOf = ({ clientWidth, clientHeight }: HTMLElement) => {
  const ratio = clamp(devicePixelRatio || 1, 1, 3);
  return {
    width: Math.max(2, Math.round((clientWidth || 640) * ratio)),
    height: Math.max(2, Math.round((clientHeight || 360) * ratio)),
  };
};

type Props = { bus?: 'preview' | 'program'; fps?: number };

/** The picture of a bus, as it goes out. A worker draws it, so it keeps running while the page is busy. */
const BusPane = ({ bus = 'program', fps = 30 }: Props) => {
  const program = useProgram();
  const host = useRef<HTMLDivElement>(null);
  const [lostPanes, setLostPanes] = useState(0);

  // A canvas can be handed to a worker only once, so it is made here and not by React.
  useEffect(() => {
    const element = host.current;
    if (!element) return;
    const canvas = element.appendChild(document.createElement('canvas'));
    const attach = bus === 'program' ? program.attachProgramPaneCanvas : program.attachPreviewPaneCanvas;
    const pane = attach(canvas, { ...sizeOf(element), fps }, () => setLostPanes(lostPanes + 1));
    const observer = new ResizeObserver(() => pane.reshape({ ...sizeOf(element), fps }));
    observer.observe(element);
    return () => {
      observer.disconnect();
      pane.stop();
      canvas.remove();
    };
  }, [program, bus, fps, lostPanes]);

  return (
    <div
      ref={host}
      className="program-pane"
      role="img"
      aria-label={`${bus === 'program' ? 'Vero' : 'Preview'} output`}
    />
  );
};

export const ProgramPane = () => <BusPane fps={useStudio((state) => (state.quality.fps === 60 ? 60 : 30))} />;

/** For a screen that others watch: 30 frames a second are enough, and do not slow the program down. */
export const MonitorPane = ({ bus }: Pick<Props, 'bus'>) => <BusPane bus={bus} />;
