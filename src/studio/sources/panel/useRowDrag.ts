import { type DragEvent, useState } from 'react';
import { moveLayerBefore } from './rowOrder';

type Drag = { dragged: string; target: string };

/** While a row is dragged, the list already shows the new order. */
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
        // The target is the place under the pointer, not the row that has moved there. So the row can also be dragged
        // back.
        const target = frontToBack[order.indexOf(id)];
        if (target && target !== drag.target) setDrag({ ...drag, target });
      },
      onDrop: (event: DragEvent) => {
        if (drag) event.preventDefault();
        end();
      },
      // After a drop this does nothing. Any other end, such as Escape, restores the order.
      onDragEnd: () => setDrag(undefined),
    }),
  };
};
