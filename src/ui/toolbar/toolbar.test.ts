/*
 * Checks the two ways in which a control can be missing, without a page. The first part runs the
 * `shows` functions of `CONTROLS` against selection records; the second asks `absentControls`
 * which ids to remove for given settings, device and user.
 */
import { describe, expect, test } from 'vitest';
import { createProfile, createSettings } from '../../foundation/settings.ts';
import type { SelectionNotice } from '../selectionRecords.ts';
import { absentControls } from './absent.ts';
import { CONTROLS, type Control } from './controls.ts';

/**
 * The flags shared by the topic cases. A case spreads them first and then overrides:
 * `onlyOneTopic: false` for two topics takes `icon_notes` out of the expected ids.
 */
const topic = { hasItems: true, onlyTopics: true, onlyOneTopic: true, canHasText: true, t: true, a: true };

/**
 * Each case holds a title, the selection and the ids that should show, separated by spaces. The
 * ids must stand in the order of `CONTROLS`, since the test compares joined strings.
 */
const CASES: [string, SelectionNotice, string][] = [
  ['no map', {}, ''],
  [
    'nothing selected',
    { onlyMap: true },
    'icon_floating icon_themes group_background_fill_color icon_photos icon_transform',
  ],
  [
    'the central topic',
    { ...topic, onlyOneWithoutTie: true, canAddBoundary: true, canCreateRelationship: true },
    'icon_submenu_topic icon_notes icon_link icon_topic_shapes icon_library icon_ties icon_font floating-topic relationship-topic boundary-topic',
  ],
  [
    'two topics of different parents',
    { ...topic, onlyOneTopic: false, canCreateRelationship: true },
    'icon_submenu_topic icon_link icon_topic_shapes icon_library icon_ties icon_font relationship-topic',
  ],
  [
    'a topic and a boundary',
    {
      hasItems: true,
      onlyTopicsAndBoundaries: true,
      hasDiverseItemSelection: true,
      canCreateRelationship: true,
    },
    'icon_callout icon_relationship group_topic_boundary_fill_color icon_lines relationship-topic',
  ],
  [
    'a relationship without a label',
    { hasItems: true, onlyRelationships: true, onlyRelationshipsOrBoundaries: true },
    'icon_callout icon_relationship_shapes ln_pattern',
  ],
  [
    'a relationship with a label, and a boundary',
    { hasItems: true, hasDiverseItemSelection: true, onlyRelationshipsOrBoundaries: true },
    'icon_callout icon_lines ln_pattern',
  ],
];

test.each(CASES)('tools for %s', (_, selection, expected) => {
  // Tools that no case names are left out.
  const tools = new Set(CASES.flatMap(([, , ids]) => ids.split(' ')));
  // A flag that a selection leaves out is undefined and counts as hidden. For the topic and the
  // boundary, `onlyTopics` is missing, so `icon_callout` passes with `hasItems && !onlyTopics`,
  // while `icon_submenu_topic` drops out.
  const visible = Object.entries<Control>(CONTROLS).filter(
    ([id, { shows }]) => tools.has(id) && shows?.(selection),
  );
  expect(visible.map(([id]) => id).join(' ')).toBe(expected);
});

describe('controls that a page never gets', () => {
  // The base device, neither mobile nor touched; tests replace single properties of it.
  const laptop = { isApple: false, isMobile: false, takesTouches: false };
  const browser = createSettings();

  test('an Apple tablet has virtual but no augmented reality', () => {
    const absent = absentControls({
      settings: browser,
      device: { isApple: true, isMobile: true, takesTouches: true },
      isDemoUser: false,
      hasNotes: true,
    });
    expect(absent).toContain('icon_3d_AR');
    expect(absent).not.toContain('icon_3d_VR');
  });

  test('without a keyboard, as on a laptop that is folded over, there is a tool to cut, copy, paste and delete', () => {
    // Only `takesTouches` differs between the two runs, so it alone decides: with touch `dots`
    // stays, without it `dots` is among the absent ids.
    const dots = [true, false].map((takesTouches) => {
      const device = { ...laptop, takesTouches };
      return !absentControls({ settings: browser, device, isDemoUser: false, hasNotes: true }).includes(
        'dots',
      );
    });
    expect(dots).toEqual([true, false]);
  });

  test('a demo user has no menu; a native host keeps only the fitting of the view', () => {
    expect(absentControls({ settings: browser, device: laptop, isDemoUser: true, hasNotes: true })).toContain(
      'icon_hamburger',
    );
    const native = createSettings(createProfile('android'));
    const absent = absentControls({ settings: native, device: laptop, isDemoUser: false, hasNotes: true });
    // `arrayContaining` accepts further ids in any order, so other controls may be absent too
    // without breaking this.
    expect(absent).toEqual(
      expect.arrayContaining(['icon_hamburger', 'help_and_close', 'zoom_minus', 'zoom_plus']),
    );
    expect(absent).not.toContain('fit_center');
  });
});
