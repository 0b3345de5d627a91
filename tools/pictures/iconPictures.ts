/** What each icon of the three built-in sets shows. */
import { button, discWith, flag, number, tile, trafficLight } from './drawings/badges.ts';
import { palette } from './drawings/palette.ts';
import { couple, family, heart, men, person, women } from './drawings/people.ts';
import emojiNames from './emojiNames.data.json';
import { emoji, glyph, roundFlag } from './sets.ts';
import silkSigns from './silkSigns.data.json';
import { topicPicture } from './topicPicture.ts';

/**
 * The order matters, since `numberIcon` picks a colour by its place here.
 */
const NUMBER_COLORS = [
  'red',
  'orange',
  'gold',
  'green',
  'teal',
  'sky',
  'blue',
  'navy',
  'purple',
  'pink',
] as const;

/**
 * The colours start again after ten: 1 gives (1 + 9) % 10 = 0, red, while 10 and 0 both give place
 * 9, pink. Something that is not a number finds no place and falls back to blue.
 */
const numberIcon = (value: number) => number(value, palette[NUMBER_COLORS[(value + 9) % 10] ?? 'blue']);

/**
 * The very short second line, with its round ends, shows as the dot of the "i".
 */
const information = () =>
  `<circle cx="50" cy="50" r="45" fill="${palette.sky}"/><path stroke="#fff" stroke-width="10" stroke-linecap="round" d="M50 47v25M50 28v.1"/>`;

/** The numbered icons of the first set, from 11 on. */
const NUMBERED: Record<number, () => string> = {
  // The entries are functions, so a picture is drawn only when its number is asked for.
  11: () => flag(palette.red),
  12: () => flag(palette.yellow),
  13: () => flag(palette.green),
  14: () => flag(palette.blue),
  15: () => button('#35b878'),
  16: () => button(palette.orange),
  17: () => button(palette.red),
  18: () => button('#ffc93c'),
  19: () => discWith('question-mark', palette.blue),
  20: () => discWith('check', palette.green),
  21: () => discWith('x', palette.red),
  22: () => discWith('exclamation-mark', palette.orange),
  23: () => discWith('plus', palette.teal),
  24: () => discWith('arrow-up', palette.green),
  25: () => discWith('arrow-up-right', palette.teal),
  26: () => discWith('arrow-right', palette.gold),
  27: () => discWith('arrow-down-right', palette.orange),
  28: () => discWith('arrow-down', palette.red),
  29: () => discWith('minus', palette.slate),
  30: () => information(),
};

/** The numbered icons of the first set that are coloured pictures: "31" to "80". */
const PICTURES =
  `grinning-face smiling-face-with-smiling-eyes slightly-smiling-face winking-face face-with-tears-of-joy
smiling-face-with-heart-eyes neutral-face frowning-face crying-face angry-face
light-bulb star red-heart locked unlocked key telephone mobile-phone alarm-clock hourglass-done
calendar bell envelope paperclip pushpin bookmark magnifying-glass-tilted-left pencil memo clipboard
file-folder books bar-chart chart-increasing money-bag credit-card gem-stone trophy bullseye rocket
fire high-voltage bomb gear hammer-and-wrench thumbs-up thumbs-down handshake eyes house`.split(/\s+/);

/**
 * Numbers up to 10 show themselves, and 11 to 30 come from `NUMBERED`. The rest count from the
 * start of `PICTURES`: 31 is place 0, "grinning-face", and 80 is place 49, "house". A number past
 * the end passes an empty name to `emoji`.
 */
function numbered(value: number): string {
  if (value <= 10) return numberIcon(value);
  return NUMBERED[value]?.() ?? emoji(PICTURES[value - 31] ?? '');
}

/**
 * In these lists an icon is found by its place alone, so adding or moving a name changes what the
 * icons after it show.
 */
const BUSINESS = [
  'Economy_curves',
  'Briefcase',
  'Handshake',
  'Money_bag',
  'Bank',
  'Light_bulb',
  'Megaphone',
  'Trophy',
  'Balance',
];
const PROJECT = [
  'Analysis',
  'Deadline',
  'Milestone',
  'Monitor',
  'Planning',
  'Recurrent_Task',
  'Resources',
  'Risk',
  'Target',
  'Team',
];
const CURRENCY = ['Dollar', 'Euro', 'Pound', 'Yen', 'A__(dollar)', 'sign_R', 'Franc', 'Rupee', 'Coin'];
/**
 * Unlike the lists above, these entries carry their group with them, because they come from
 * different groups.
 */
const LOOSE = [
  'Calendar/calendar_normal',
  'Calendar/calendar_red',
  'Ratings/Rating_Star_Big_0',
  'Ratings/Rating_Star_Big_1',
];
/**
 * Becomes names such as "25__complete" in `TWINS`, for the icon at index 1.
 */
const DONE = [0, 25, 50, 75, 100];

/** Some icons have no names of their own, and show the same as a topic picture. Returns its "group/name". */
type Twin = (index: number, namesOf: (group: string) => readonly string[]) => string;

/**
 * Takes names from a group in the order in which `namesOf` gives them, beginning at place `first`.
 * With `first` 31, the icon at index 2 shows the name at place 33. The result therefore depends on
 * the order of that group.
 */
const sameAs =
  (group: string, first = 0): Twin =>
  (index, namesOf) =>
    `${group}/${namesOf(group)[first + index]}`;
/**
 * Takes names from a fixed list instead, so the order of the group itself does not matter. An
 * index past the end would give the word "undefined" as the name.
 */
const among =
  (group: string, names: readonly string[]): Twin =>
  (index) =>
    `${group}/${names[index]}`;

/**
 * The keys are the values of `list` in `firstSetIcon`. "Project" and "group Project" both lead to
 * the group "Project" but pick from different names, and the empty key is for icons that have
 * neither marker nor group.
 */
const TWINS: Record<string, Twin> = {
  Days: sameAs('Calendar'),
  Months: sameAs('Calendar', 31),
  Weeks: sameAs('Calendar', 45),
  Currency: among('Business', CURRENCY),
  Project: among(
    'Project',
    DONE.map((percent) => `${percent}__complete`),
  ),
  Ratings: sameAs('Ratings'),
  Weather: sameAs('Weather'),
  Departments: sameAs('Departments'),
  People: sameAs('People'),
  Continents: sameAs('Places'),
  'group Business': among('Business', BUSINESS),
  'group Project': among('Project', PROJECT),
  '': (index) => LOOSE[index] ?? '',
};

/** An icon of the first set. `list` is the name of its marker, "group " and the name of its group, or empty. */
export function firstSetIcon(
  name: string,
  list: string,
  index: number,
  namesOf: (group: string) => readonly string[],
): string {
  // These names say enough by themselves, so `list` and `index` are not looked at.
  if (name.startsWith('black')) return topicPicture('Mono', name);
  // The same holds for names of one or two digits. Names that pass neither test are not used at
  // all: from here on only list and index decide.
  if (/^\d{1,2}$/.test(name)) return numbered(Number(name));
  // Unknown lists, and places past the end of `LOOSE`, end up as an empty group and an empty
  // picture, which go on to `topicPicture`.
  const [group = '', picture = ''] = (TWINS[list]?.(index, namesOf) ?? '').split('/');
  return topicPicture(group, picture);
}

/**
 * Pictures put together here, which `secondSetIcon` prefers to an emoji of the same name.
 */
const PAIRS: Record<string, () => string> = {
  couple: () => couple(),
  // A heart 28 wide from 36 on has its middle at 50, between the two heads.
  couple_with_heart: () => couple(heart(36, 0, 28)),
  couplekiss: () => couple(heart(28, 4, 20) + heart(50, 0, 26)),
  family,
  two_men_holding_hands: men,
  two_women_holding_hands: women,
  // The matrix turns x into 100 - x, so the hand that points left is mirrored and points right.
  point_right: () => `<g transform="matrix(-1 0 0 1 100 0)">${emoji('backhand-index-pointing-left')}</g>`,
};

/**
 * Looked up before the pairs and the emoji names, so these two letters mean a flag in the second
 * set.
 */
const COUNTRIES = ['jp', 'kr', 'cn', 'us', 'fr', 'es', 'it', 'ru', 'gb', 'de'];

/** An icon of the second set: "silk--tag_blue", "emoji--nature-koala". */
export function secondSetIcon(name: string): string {
  // The rest of the name after "silk--", or undefined for names of the other kind.
  const silk = /^silk--(.+)$/.exec(name)?.[1];
  if (silk) {
    // An entry holds the sign and the colour with a space between them. A name without an entry
    // gives an empty sign and no colour.
    const [sign = '', color = ''] = ((silkSigns as Record<string, string>)[silk] ?? '').split(' ');
    return tile(sign, palette[color as keyof typeof palette]);
  }
  // Removes the marker and the category: "emoji--nature-koala" becomes "koala". Names without that
  // beginning stay as they are.
  const own = name.replace(/^emoji--[a-z]+-/, '');
  if (COUNTRIES.includes(own)) return roundFlag(own);
  // A drawing from here comes first, then the table of differing names. What is in neither is
  // taken to be the emoji's own name, with hyphens for underscores.
  return PAIRS[own]?.() ?? emoji((emojiNames as Record<string, string>)[own] ?? own.replaceAll('_', '-'));
}

/** The icons of the third set that a coloured drawing shows under another name. */
const THIRD_EMOJI: Record<string, string> = {
  attach: 'linked-paperclips',
  back: 'left-arrow',
  'broken-line': 'broken-chain',
  button_cancel: 'cross-mark',
  button_ok: 'check-mark-button',
  calendar: 'tear-off-calendar',
  clanbomber: 'bomb',
  clock: 'three-oclock',
  clock2: 'alarm-clock',
  closed: 'no-entry',
  decrypted: 'unlocked',
  desktop_new: 'desktop-computer',
  down: 'down-arrow',
  edit: 'memo',
  encrypted: 'locked-with-key',
  fema: 'sos-button',
  folder: 'file-folder',
  forward: 'right-arrow',
  freemind_butterfly: 'butterfly',
  gohome: 'house',
  group: 'busts-in-silhouette',
  help: 'red-question-mark',
  hourglass: 'hourglass-done',
  idea: 'light-bulb',
  info: 'information',
  kaddressbook: 'card-index',
  kmail: 'envelope',
  knotify: 'musical-note',
  korn: 'open-mailbox-with-raised-flag',
  ksmiletris: 'grinning-face-with-big-eyes',
  launch: 'rocket',
  licq: 'thumbs-up',
  list: 'clipboard',
  Mail: 'e-mail',
  messagebox_warning: 'warning',
  password: 'key',
  redo: 'counterclockwise-arrows-button',
  'smiley-angry': 'angry-face',
  'smiley-neutral': 'neutral-face',
  'smiley-oh': 'astonished-face',
  smily_bad: 'frowning-face',
  up: 'up-arrow',
  wizard: 'magic-wand',
  xmag: 'magnifying-glass-tilted-left',
  yes: 'red-exclamation-mark',
};

/**
 * Looked up by the whole name, before `THIRD_EMOJI`.
 */
const THIRD_OWN: Record<string, () => string> = {
  family,
  female1: () => person({ female: true, shirt: palette.pink }),
  female2: () => person({ female: true, shirt: palette.purple, skin: '#c98b5e', hair: '#2e211a' }),
  male1: () => person({ shirt: palette.blue }),
  male2: () => person({ shirt: palette.green, skin: '#c98b5e', hair: '#2e211a' }),
  go: () => trafficLight(2),
  prepare: () => trafficLight(1),
  stop: () => trafficLight(0),
  'stop-sign': () =>
    `<path fill="${palette.red}" d="M32 5h36l27 27v36L68 95H32L5 68V32z"/>${glyph('hand-stop', 20, 19, 60, '#fff', 2.2)}`,
  // For the bare name "flag"; with a colour after it, `thirdSetIcon` answers before it gets here.
  flag: () => flag(palette.red),
};

/** An icon of the third set: "button_ok", "full-3", "flag-green". */
export function thirdSetIcon(name: string): string {
  // "full-3" gives "full" and "3". Other names may have hyphens too, such as "stop-sign", so the
  // parts count only for the two kinds below, and the lookup at the end uses the whole name.
  const [kind, detail = ''] = name.split('-');
  if (kind === 'full') return numberIcon(Number(detail));
  // The colour has to be a key of the palette: "flag-green" takes `palette.green`.
  if (kind === 'flag' && detail) return flag(palette[detail as keyof typeof palette]);
  return THIRD_OWN[name]?.() ?? emoji(THIRD_EMOJI[name] ?? name);
}
