/** What each topic picture of the built-in library shows. */
import { blackSign, coin, flag, monoSign, tile } from './drawings/badges.ts';
import { day, month, monthSheet, week } from './drawings/calendar.ts';
import continents from './drawings/continents.data.json';
import { lettering } from './drawings/lettering.ts';
import { bigStar, progress, rating, stars } from './drawings/measures.ts';
import { type PaletteColor, palette } from './drawings/palette.ts';
import { group, person } from './drawings/people.ts';
import { weather } from './drawings/weather.ts';
import { BLACK_SIGNS, MONO_SIGNS } from './iconSigns.ts';
import { emoji, glyph } from './sets.ts';

/** The emoji for each picture that has another name than its emoji. */
const EMOJI: Record<string, string> = {
  Art: 'artist-palette',
  Biology: 'dna',
  Chemistry: 'alembic',
  Computer_science: 'laptop',
  History: 'scroll',
  Mathematics: 'abacus',
  Music: 'musical-score',
  Economy_curves: 'chart-increasing',
  Economy_bars: 'bar-chart',
  Economy_decline: 'chart-decreasing',
  Red_Phone: 'telephone',
  Banknote: 'dollar-banknote',
  Contract: 'page-with-curl',
  Balance: 'balance-scale',
  Gold_medal: '1st-place-medal',
  Letter: 'envelope',
  Inbox: 'inbox-tray',
  Outbox: 'outbox-tray',
  Delivery: 'delivery-truck',
  Price_tag: 'label',
  Growth: 'seedling',
  Car: 'automobile',
  Cat: 'cat-face',
  Coffee: 'hot-beverage',
  Dog: 'dog-face',
  Fitness: 'person-lifting-weights',
  Game: 'video-game',
  Gift: 'wrapped-gift',
  Headphones: 'headphone',
  Heart: 'red-heart',
  House: 'house-with-garden',
  Ice_cream: 'soft-ice-cream',
  Medicine: 'pill',
  Monitor: 'desktop-computer',
  'Personal/Monitor': 'television',
  Movie: 'clapper-board',
  Painting: 'framed-picture',
  Party: 'party-popper',
  Swimming: 'person-swimming',
  Analysis: 'magnifying-glass-tilted-right',
  Deadline: 'alarm-clock',
  Milestone: 'triangular-flag',
  Planning: 'spiral-calendar',
  Resources: 'toolbox',
  Risk: 'warning',
  Target: 'bullseye',
  Team: 'busts-in-silhouette',
  Laboratory_equipment: 'test-tube',
  Planet: 'ringed-planet',
  Cd: 'optical-disk',
  Graph: 'chart-increasing',
  Suitcase: 'luggage',
  Diamond: 'gem-stone',
  Dice: 'game-die',
  Earth: 'globe-showing-europe-africa',
  Hourglass: 'hourglass-done',
  Lock: 'locked',
  Magic: 'magic-wand',
  Map: 'world-map',
  Pin: 'pushpin',
  Plug: 'electric-plug',
  Puzzle: 'puzzle-piece',
  ID_Card: 'identification-card',
};

/** Sign and colour of each department. */
const DEPARTMENTS: Record<string, [sign: string, color: PaletteColor]> = {
  Accounting: ['calculator', 'teal'],
  Administration: ['folders', 'slate'],
  Customer_Service: ['headset', 'sky'],
  Design: ['ruler-3', 'pink'],
  Development: ['code', 'navy'],
  Engineering: ['settings', 'brown'],
  Finance: ['coins', 'green'],
  Human_Resources: ['users', 'orange'],
  IT: ['server-2', 'blue'],
  Legal: ['scale', 'black'],
  Logistics: ['truck-delivery', 'gold'],
  Management: ['hierarchy-3', 'purple'],
  Marketing: ['speakerphone', 'red'],
  Production: ['building-factory-2', 'slate'],
  Purchasing: ['shopping-cart', 'teal'],
  Quality: ['rosette-discount-check', 'green'],
  Sales: ['chart-line', 'blue'],
  Suppliers: ['packages', 'brown'],
};

/**
 * The string comes first so that the balloon covers its upper end. Each string ends at (50, 95)
 * wherever the balloon is, so several balloons look tied together.
 */
const balloon = (x: number, y: number, color: string) =>
  `<path stroke="#8793a3" stroke-width="2" fill="none" d="M${x} ${y + 20}Q${x + 2} 76 50 95"/><ellipse cx="${x}" cy="${y}" rx="17" ry="21" fill="${color}"/>` +
  `<path fill="${color}" d="M${x - 4} ${y + 25}l4-5l4 5z"/><ellipse cx="${x - 6}" cy="${y - 8}" rx="4" ry="6" fill="#fff" opacity=".45"/>`;

/**
 * The letter sits at the middle of the box of 54 by 44. The tail is a path in coordinates of the
 * whole picture, so it has to be changed along with x and y.
 */
const bubble = (x: number, y: number, color: string, letter: string, tail: string) =>
  `<rect x="${x}" y="${y}" width="54" height="44" rx="13" fill="${color}"/><path fill="${color}" d="${tail}"/>${lettering(letter, x + 27, y + 22, 22, '#fff')}`;

/** Pictures that are drawn here, since no set contains them. */
const OWN: Record<string, () => string> = {
  Draw_line: () =>
    `<path fill="none" stroke="${palette.blue}" stroke-width="7" stroke-linecap="round" d="M8 88c20-14 28 8 46-4s20-2 38-6"/>${emoji('pencil', 22, 0, 76)}`,
  Geography: () => emoji('globe-showing-americas'),
  // The second bubble overlaps the first one's corner and lies on top, as later markup is painted
  // over earlier markup.
  Languages: () =>
    bubble(4, 8, palette.blue, 'A', 'M14 46v18l18-14z') +
    bubble(42, 40, palette.orange, 'Z', 'M86 78v18l-18-14z'),
  // The person in front comes last and is the largest, so it covers parts of the two behind it.
  Social_science: () =>
    person({ female: true, shirt: palette.purple }, 1, 12, 0.62) +
    person({ shirt: palette.teal, skin: '#b87a4e', hair: '#2e211a' }, 56, 12, 0.62) +
    person({ shirt: palette.orange, hair: '#8a5a2f' }, 21, 19, 0.83),
  Blue_Flag: () => flag(palette.blue),
  Green_Flag: () => flag(palette.green),
  Orange_Flag: () => flag(palette.orange),
  Red_Flag: () => flag(palette.red),
  Yellow_Flag: () => flag(palette.yellow),
  Dollar: () => coin('currency-dollar'),
  Euro: () => coin('currency-euro'),
  Pound: () => coin('currency-pound'),
  'A__(dollar)': () => coin('currency-dollar-australian'),
  sign_R: () => coin('letter-r'),
  Yen: () => coin('currency-yen'),
  Franc: () => coin('currency-frank'),
  Rupee: () => coin('currency-rupee'),
  // The red balloon comes last because it overlaps the inner sides of both others.
  Celebration_balloons: () =>
    balloon(25, 36, palette.blue) + balloon(75, 36, palette.yellow) + balloon(50, 27, palette.red),
  // The darker strip lies on the cover's left edge as its spine; the globe and the line below it
  // share one gold.
  Passport: () =>
    `<rect x="18" y="5" width="64" height="90" rx="9" fill="#7d2233"/><rect x="18" y="5" width="9" height="90" rx="4.5" fill="#5f1624"/>${glyph('world', 32, 22, 42, '#f2c45a', 1.8)}` +
    '<path stroke="#f2c45a" stroke-width="4" stroke-linecap="round" d="M38 78h30"/>',
  // The sign starts at 16 and measures 68, so its middle is at 16 + 34 = 50, that of the disc.
  Recurrent_Task: () =>
    `<circle cx="50" cy="50" r="45" fill="${palette.blue}"/>${glyph('refresh', 16, 16, 68, '#fff', 2.3)}`,
  // One ellipse at 0, 60 and 120 degrees gives three evenly spread orbits; 180 would repeat the
  // first. The nucleus is drawn last to cover their crossing.
  Atom: () =>
    `<g fill="none" stroke="${palette.blue}" stroke-width="5.5"><ellipse cx="50" cy="50" rx="44" ry="17"/>` +
    `<ellipse cx="50" cy="50" rx="44" ry="17" transform="rotate(60 50 50)"/><ellipse cx="50" cy="50" rx="44" ry="17" transform="rotate(120 50 50)"/></g>` +
    `<circle cx="50" cy="50" r="9.5" fill="${palette.red}"/>`,
  'Science/Monitor': () =>
    `<rect x="5" y="14" width="90" height="62" rx="9" fill="#45536a"/><rect x="12" y="21" width="76" height="48" rx="4" fill="#10263b"/>` +
    '<path fill="none" stroke="#4be08c" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" d="M17 47h16l6-16l10 30l7-20l4 6h23"/><path fill="#45536a" d="M42 76h16v10h12v6H30v-6h12z"/>',
};

/**
 * The order matters: the number in a picture's name, counted from 1, picks the entry.
 */
const SMILEYS = [
  'grinning-face',
  'smiling-face-with-smiling-eyes',
  'winking-face',
  'face-with-tears-of-joy',
  'smiling-face-with-sunglasses',
  'thinking-face',
  'neutral-face',
  'astonished-face',
  'crying-face',
  'angry-face',
];

function calendar(name: string): string {
  // The part before the first underscore is ignored. The next one is normal, red, a day's number
  // or a week such as w12; if a third part follows, it is the word for a month sheet.
  const [, kind = '', word = ''] = name.split('_');
  if (kind === 'normal') return monthSheet('#8793a3', palette.blue);
  if (kind === 'red') return monthSheet(palette.red, palette.red);
  // Has to come before the test for a week, or a first part that begins with w would hide the
  // word.
  if (word) return month(word);
  return kind.startsWith('w') ? week(Number(kind.slice(1))) : day(Number(kind));
}

function ratings(name: string): string {
  // Takes what follows the last underscore; without an underscore, the search gives -1 and the
  // whole name is read as the number.
  const value = Number(name.slice(name.lastIndexOf('_') + 1));
  // Tested before Star, since a name with both words would otherwise get the row of stars. Any
  // value but 1 gives the other state of the big star.
  if (name.includes('Big')) return bigStar(value === 1);
  return name.includes('Star') ? stars(value) : rating(value);
}

function place(name: string): string {
  // An unknown name leaves the path empty, so only the blue disc remains. The cast lets any string
  // serve as a key of the imported data.
  const outline = (continents as Record<string, string>)[name] ?? '';
  // The scale turns a width of 100 into 74, and the shift by 13 centres it, from 13 to 87, within
  // the disc. The outline's stroke shrinks with it.
  return `<circle cx="50" cy="50" r="47" fill="#a9d6f2"/><path transform="translate(13 13) scale(.74)" fill="#35a06a" stroke="#35a06a" stroke-width="1.5" stroke-linejoin="round" d="${outline}"/>`;
}

function people(name: string): string {
  // Any name without green gets red, so there is no third shirt colour.
  const shirt = name.includes('green') ? palette.green : palette.red;
  // Only single persons can be female; for a group, just the shirt counts.
  return name.startsWith('group') ? group(shirt) : person({ female: name.includes('female'), shirt });
}

function mono(name: string): string {
  // The whole name must match: black7 takes entry 6 of the black signs. Other names go on to the
  // second list.
  const black = /^black(\d+)$/.exec(name);
  if (black) return blackSign(BLACK_SIGNS[Number(black[1]) - 1] ?? '');
  // Reads the digits at the start of the name and ignores the rest. A name without them gives NaN
  // and passes on an empty sign name, as does a number beyond the list.
  return monoSign(MONO_SIGNS[Number.parseInt(name, 10) - 1] ?? '');
}

function department(name: string): string {
  // A department that isn't listed gets a building on slate instead of an error.
  const [sign, color] = DEPARTMENTS[name] ?? ['building', 'slate'];
  return tile(sign, palette[color]);
}

/**
 * A group listed here draws all its pictures itself: its names never reach the tables of own
 * drawings and emoji, so a new picture in it has to be handled by its function.
 */
const GROUPS: Record<string, (name: string) => string> = {
  Calendar: calendar,
  Departments: department,
  Mono: mono,
  People: people,
  Places: place,
  Ratings: ratings,
  Smileys: (name) => emoji(SMILEYS[Number(name.split('_')[1]) - 1] ?? ''),
  Weather: weather,
};

/** Draws a topic picture in a box of 100 by 100; `group` is empty for a picture of no group. */
export function topicPicture(group: string, name: string): string {
  const template = GROUPS[group];
  if (template) return template(name);
  // The name with its group goes before the bare name, here and for the emoji. So Monitor shows a
  // pulse trace in Science, a television in Personal and a desktop computer elsewhere.
  const own = OWN[`${group}/${name}`] ?? OWN[name];
  if (own) return own();
  // The number at the start is the progress: 25__complete gives 25, as parsing stops at the
  // underscore.
  if (name.endsWith('__complete')) return progress(Number.parseInt(name, 10));
  // Without an entry, the name itself becomes the emoji's name: Light_bulb turns into light-bulb.
  // So the emoji table needs only the names for which this fails.
  return emoji(EMOJI[`${group}/${name}`] ?? EMOJI[name] ?? name.toLowerCase().replaceAll('_', '-'));
}
