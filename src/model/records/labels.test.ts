/*
 * Checks that a label survives the way to a callout and back with its identifier, text and font.
 */
import { describe, expect, it } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { canBeTextNode, toCallout, toTextNode } from './labels.ts';
import { idOf } from './testing/fullMap.ts';

describe('labels', () => {
  it('turn into callouts and back', () => {
    const label = {
      guid: idOf('label'),
      text: 'T',
      html: '<i>T</i>',
      fontColor: '0x123456',
      font: { size: 9 },
    };
    const callout = toCallout(label);
    expect(canBeTextNode(callout)).toBe(true);
    expect(toTextNode(callout)).toEqual(label);
    // A label without an identifier gets a newly created one, not the empty one.
    expect(toCallout({}).guid).not.toBe(Guid.empty);
  });
});
