/** Describes the built-in pictures for people who can't see them, as the library only has file names and numbers. */
import type { PictureGroup } from '../live/pictures/pictureLibrary.ts';

/**
 * Trimming also removes the line breaks and indentation of the longer template texts. A comma
 * always ends an entry, so no description can contain one.
 */
const list = (words: string): readonly string[] => words.split(',').map((word) => word.trim());
/**
 * Both ends are included: `counted('rating', 0, 9)` gives ten entries, from "rating 0" to "rating
 * 9".
 */
const counted = (word: string, first: number, last: number): readonly string[] =>
  Array.from({ length: last - first + 1 }, (_, index) => `${word} ${first + index}`);

/** The icons in the order of the library's groups; two of these have the same name. */
const ICONS: readonly (readonly [group: string, words: readonly string[]])[] = [
  ['Numbers', counted('number', 1, 10)],
  ['Flags', list('red flag, green flag, blue flag, yellow flag')],
  ['Buttons', list('green button, yellow button, orange button, red button')],
  ['Marks', list('check mark, cross, question mark, exclamation mark, plus, minus, information')],
  ['Arrows', list('arrow up, arrow up right, arrow right, arrow down right, arrow down')],
  [
    'Smileys',
    list(
      `tears of joy, heart eyes, smiling with closed eyes, crying, smiling, winking, frowning, grinning,
      neutral, angry`,
    ),
  ],
  ['Calls', list('telephone, mobile phone')],
  ['Lock\\Unlock', list('locked, unlocked')],
  ['Days', counted('day', 1, 31)],
  [
    'Months',
    list(`January, February, March, April, May, June, July, August, September, October, November, December`),
  ],
  ['Weeks', counted('week', 1, 53)],
  ['Currency', list('dollar, euro, pound, yen, Australian dollar, letter R, franc, rupee, coin')],
  ['Project', list('0% done, 25% done, 50% done, 75% done, 100% done')],
  ['Ratings', counted('rating', 0, 9)],
  [
    'Weather',
    list(
      `sun, cloud, clouds, rain, heavy rain, lightning, thunderstorm, snow, sun behind a cloud, sun behind clouds,
      sun and rain, sun and heavy rain, sun and snow, sun and lightning, sun and thunderstorm`,
    ),
  ],
  [
    'Departments',
    list(
      `accounting, administration, customer service, design, development, engineering, finance, human resources, IT,
      legal, logistics, management, marketing, production, purchasing, quality, sales, suppliers`,
    ),
  ],
  ['People', list('people in green, people in red, woman in green, woman in red, man in green, man in red')],
  ['Continents', list('Asia, Australia, Europe, North America, South America, Africa')],
  [
    'Professional',
    list(
      `accessible, award, balloon, pen, basket, bath, bed, bell, bicycle, binoculars, lightning, bomb, book, bookmark,
      briefcase, bug, light bulb, bus, butterfly, cactus, calculator, camera, campfire, candle, car, chef's hat, cherry,
      chess knight, Christmas tree, cloud, clover, coin, compass, cookie, crown, gauge, diamond, drop, eye, feather,
      ferry, flag, flame, flask, flower, fountain, fuel, ghost, gift, glass, golf, headphones, heart, helicopter, house,
      hourglass, key, leaf, lemon, lifebuoy, lock, lungs, magnet, mail, man, medical cross, clock, microphone,
      microscope, smiley, moon, motorbike, mountain, mouse, mug, mushroom, palette, phone, pill, pizza, plane, puzzle,
      satellite, scales, school, gear, shield, shirt, shopping cart, soup, star, sun, sunglasses, thumb up, ticket,
      trophy, truck, umbrella, windmill, woman`,
    ),
  ],
  ['Business', list('chart, briefcase, handshake, money bag, bank, light bulb, megaphone, trophy, scales')],
  [
    'Project',
    list(`analysis, deadline, milestone, monitor, planning, recurrent task, resources, risk, target, team`),
  ],
  [
    'Root',
    list(
      `light bulb, star, heart, key, alarm clock, hourglass, calendar page, bell, envelope, paper clip, pin, bookmark,
      magnifying glass, pencil, memo, clipboard, folder, books, bar chart, rising chart, money bag, credit card,
      gem, trophy, bullseye, rocket, fire, lightning, bomb, gear, hammer and wrench, thumb up, thumb down, handshake,
      eyes, house, calendar, red calendar, empty star, full star`,
    ),
  ],
];

/** The groups of icons with words as names. */
export const iconsInWords = (groups: readonly PictureGroup[]): PictureGroup[] =>
  groups.map((group, place) => {
    // The table is read by position, because a lookup by name could not tell the two `Project`
    // groups apart. A group beyond the end of the table gets no name and an empty list, so its
    // icons keep their own names.
    const [name, words = []] = ICONS[place] ?? [];
    // The position counts only if the group's name agrees too. If the library gains a group in the
    // middle, the groups after it fall back to their own names instead of getting the words of a
    // neighbour.
    const wordsFor = (index: number) => (name === group.name ? words[index] : undefined);
    // Words belong to icons by index, so a new icon inside a group shifts the words of those after
    // it, while one at the end just keeps its name. The spread makes a new item and leaves the
    // given one as it was; `value` stays, so the icon can still be identified.
    const items = group.items.map((item, index) => ({ ...item, name: wordsFor(index) ?? item.name }));
    return { ...group, items };
  });

/**
 * The order is that of the numbers in the picture names, starting at 1. It differs from the order
 * of the `Smileys` icons above, so the two lists can't be shared.
 */
const SMILEYS = list(
  'grinning, smiling with closed eyes, winking, tears of joy, sunglasses, thinking, neutral, astonished, crying, angry',
);

/** Parts of picture names that only serve for sorting, or replace a character that file names can't have. */
const FILE_NAMES: readonly (readonly [RegExp, string])[] = [
  [/^\d+_(?=[A-Z])/, ''],
  [/^(\d+)__/, '$1% '],
  [/^calendar_m\d+/, 'calendar'],
  [/^calendar_w0?/, 'calendar_week_'],
  [/_+/g, ' '],
];

/** "01_Store" as "Store", "25__complete" as "25% complete". */
export function pictureInWords(name: string): string {
  // Only a name that consists of nothing but `Smiley_` and digits matches; other names give
  // undefined and go on to the replacements below.
  const smiley = /^Smiley_(\d+)$/.exec(name)?.[1];
  // The numbers start at 1 and the list at 0: `Smiley_9` takes entry 8, "crying". A number without
  // an entry, such as 0 or 11, returns the name unchanged, with its underscore.
  if (smiley) return SMILEYS[Number(smiley) - 1] ?? name;
  // Each replacement works on the result of the one before, so the order matters. `calendar_w02`
  // becomes `calendar_week_2` and then "calendar week 2". The rule for all underscores has to come
  // last: earlier, it would turn the double underscore of `25__complete` into a space before the
  // percent sign could be made from it.
  return FILE_NAMES.reduce((words, [part, other]) => words.replace(part, other), name);
}
