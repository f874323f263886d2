import './program.css';
import { useEffect, useRef, useState } from 'react';
import { clamp } from '../composition';
import { useStudio, useStudioRuntime } from '../runtime';

const sizeOf = ({ clientWidth, clientHeight }: HTMLElement) => {
  const ratio = clamp(devicePixelRatio || 1, 1, 3);
  return {
    width: Math.max(2, Math.round((clientWidth || 640) * ratio)),
    height: Math.max(2, Math.round((clientHeight || 360) * ratio)),
  };
};

/** The program as it goes out. A worker draws it, so it runs on while the page is busy. */
export const ProgramPane = () => {
  const { program } = useStudioRuntime();
  const fps = useStudio((state) => (state.quality.fps === 60 ? 60 : 30));
  const host = useRef<HTMLDivElement>(null);
  const [lostPanes, setLostPanes] = useState(0);

  // A canvas can be handed to a worker only once, so it is made here and not by React.
  useEffect(() => {
    const element = host.current;
    if (!element) return;
    const canvas = element.appendChild(document.createElement('canvas'));
    const pane = program.attachProgramPaneCanvas(canvas, { ...sizeOf(element), fps }, () =>
      setLostPanes(lostPanes + 1),
    );
    const observer = new ResizeObserver(() => pane.reshape({ ...sizeOf(element), fps }));
    observer.observe(element);
    return () => {
      observer.disconnect();
      pane.stop();
      canvas.remove();
    };
  }, [program, fps, lostPanes]);

  return <div ref={host} className="program-pane" role="img" aria-label="Vero output" />;
};
