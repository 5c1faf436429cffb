import { KeyboardSensor, PointerSensor, useSensor, useSensors } from '@dnd-kit/core';
import { sortableKeyboardCoordinates } from '@dnd-kit/sortable';
import type { PointerEvent } from 'react';

/** Spread on a control inside a draggable, so that pressing it never starts a drag. */
export const noDrag = { 'data-no-dnd': 'true' } as const;

export function isInsideNoDrag(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-no-dnd="true"]') !== null;
}

class ControlAwarePointerSensor extends PointerSensor {
  static override activators = [
    {
      eventName: 'onPointerDown' as const,
      handler: ({ nativeEvent: { isPrimary, button, target }, currentTarget }: PointerEvent) =>
        isPrimary &&
        button === 0 &&
        // Events of a portalled menu bubble up to the row that opened it.
        target instanceof Node &&
        currentTarget.contains(target) &&
        !isInsideNoDrag(target),
    },
  ];
}

const POINTER_OPTIONS = { activationConstraint: { distance: 5 } };

type KeyboardOptions = ConstructorParameters<typeof KeyboardSensor>[0]['options'];
const SORTING_KEYS: KeyboardOptions = { coordinateGetter: sortableKeyboardCoordinates };

/** A press that moves less than 5 px stays a click. */
export function useDragSensors(keyboard = SORTING_KEYS) {
  return useSensors(
    useSensor(ControlAwarePointerSensor, POINTER_OPTIONS),
    useSensor(KeyboardSensor, keyboard),
  );
}
