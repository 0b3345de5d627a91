import { vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { byId } from '../dom.ts';

/** A real click of the mouse on the control with this id, or on a part of it. Resolves when what it loads is there, such as panels. */
export async function click(id: string, part = ''): Promise<void> {
  await userEvent.click(part ? (byId(id).querySelector(part) ?? byId(id)) : byId(id));
  await vi.dynamicImportSettled();
}

export const isOpen = (id: string): boolean => byId(id).offsetWidth > 0;
