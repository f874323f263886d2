import { type DragEvent, useState } from 'react';
import { moveLayerBefore } from '../../scenes';

type Drag = { dragged: string; target: string };

/** While a row is dragged the list shows what its drop would give. */
export const useRowDrag = (frontToBack: readonly string[], onMove: (dragged: string, target: string) => void) => {
  const [drag, setDrag] = useState<Drag>();
  const order = drag ? moveLayerBefore(frontToBack, drag.dragged, drag.target) : frontToBack;

  const end = () => {
    if (drag && drag.dragged !== drag.target) onMove(drag.dragged, drag.target);
    setDrag(undefined);
  };

  return {
    order,
    dragged: drag?.dragged,
    handlersFor: (id: string) => ({
      onDragStart: ({ dataTransfer }: DragEvent) => {
        dataTransfer.setData('text/plain', id);
        dataTransfer.effectAllowed = 'move';
        setDrag({ dragged: id, target: id });
      },
      onDragOver: (event: DragEvent) => {
        if (!drag) return;
        event.preventDefault();
        // By the place under the pointer, not by the row that has stepped into it: the way back stays open.
        const target = frontToBack[order.indexOf(id)];
        if (target && target !== drag.target) setDrag({ ...drag, target });
      },
      onDrop: (event: DragEvent) => {
        if (drag) event.preventDefault();
        end();
      },
      // A drop has ended it already. What ends otherwise, as by Escape, leaves everything as it was.
      onDragEnd: () => setDrag(undefined),
    }),
  };
};
