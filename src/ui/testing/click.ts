import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';

/** A real click of the mouse on the control with this id, or on a part of it. */
export const click = (id: string, part = ''): Promise<void> =>
  userEvent.click(part ? (byId(id).querySelector(part) ?? byId(id)) : byId(id));

export const isOpen = (id: string): boolean => byId(id).offsetWidth > 0;
