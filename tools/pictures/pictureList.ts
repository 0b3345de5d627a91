/** Every picture that the built-in libraries and the 3D view promise: its address below the resource root, and how it is made. */
import { readdirSync, readFileSync } from 'node:fs';
import { type PictureLibraries, pictureLibraries } from '../../src/model/properties/library/libraries.ts';
import { styleLibrary } from '../../src/model/properties/styles/builtInStyles.ts';
import { CANVAS_SPRITES } from '../../src/ui/pictures/canvasSprites.ts';
import { background } from './backgrounds.ts';
import { firstSetIcon, secondSetIcon, thirdSetIcon } from './iconPictures.ts';
import { skies } from './panoramas/skies.ts';
import { drawPng } from './render.ts';
import { stylePreview } from './stylePreviews.ts';
import { topicPicture } from './topicPicture.ts';

/**
 * A picture that is described but not yet made: the list can be compared by path and recipe, and
 * the bytes of the file come only from make.
 */
export interface PictureRecipe {
  /** Address below the resource root, such as "images/Academics/Draw_line.png". */
  readonly path: string;
  /** All that decides how the picture looks: the same text gives the same file. */
  readonly recipe: string;
  /**
   * May give a promise, so a caller has to await the result before using the bytes.
   */
  readonly make: () => Buffer | Promise<Buffer>;
}

/**
 * What foldersOf needs from groups of images and icons alike. The callers copy imageIds or iconIds
 * into ids, because the libraries name that list differently.
 */
interface Group {
  readonly guid: string;
  readonly name: string;
  readonly ids?: readonly string[] | undefined;
  readonly subGroupIds?: readonly string[];
}

/** For each picture's identifier the folders that lead to it, each followed by "/". */
function foldersOf(groups: readonly Group[]): (id: string) => string {
  const folders = new Map<string, string>();
  for (const group of groups) {
    // Looks only one step outwards, which gives two folders at most: a group "nature" listed in
    // the subGroupIds of "emoji" leads to "emoji/nature/".
    const outer = groups.find((other) => other.subGroupIds?.includes(group.guid));
    const path = `${outer ? `${outer.name}/` : ''}${group.name}/`;
    // An identifier that stands in several groups keeps the folders of the last one.
    for (const id of group.ids ?? []) folders.set(id, path);
  }
  return (id) => folders.get(id) ?? '';
}

// Pixels: topic pictures are shown at 100 by 100 and their thumbnails at 42, icons at 20 and 32.
const SIZES = { image: 256, imageThumbnail: 84, icon: 96, iconThumbnail: 64, theme: 396 };

/**
 * Paints no ground, so what the drawing leaves free stays transparent in the PNG.
 */
const boxed = (drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${drawing}</svg>`;

/**
 * The markup is complete when the list is built, but it is rendered only in make. The size belongs
 * in the recipe because one drawing serves for a picture and its thumbnail, which are different
 * files.
 */
const drawn = (path: string, drawing: string, size: number): PictureRecipe => ({
  path,
  recipe: `${size} ${drawing}`,
  make: () => drawPng(drawing, size),
});

function topicPictures({ ovglobal_ImagesLibrary: library }: PictureLibraries): PictureRecipe[] {
  const folder = foldersOf(library.imageGroups.map((group) => ({ ...group, ids: group.imageIds })));
  return library.images.flatMap(({ guid, name }) => {
    const path = `${folder(guid)}${name}.png`;
    // The folder goes in without its closing "/". For an image outside the groups it is an empty
    // text, which slice leaves empty.
    const drawing = boxed(topicPicture(folder(guid).slice(0, -1), name));
    return [
      drawn(`images/${path}`, drawing, SIZES.image),
      drawn(`thumbnails/images/${path}`, drawing, SIZES.imageThumbnail),
    ];
  });
}

function firstSet(libraries: PictureLibraries): PictureRecipe[] {
  const { iconGroups = [], iconMarkers = [], icons } = libraries.ovglobal_IconsLibrary;
  const { imageGroups, images } = libraries.ovglobal_ImagesLibrary;
  const folder = foldersOf(iconGroups.map((group) => ({ ...group, ids: group.iconIds })));
  const imageNames = new Map(images.map((image) => [image.guid, image.name]));
  // Lists the names of the topic pictures in a group, in the group's order. An identifier without
  // an image gives an empty name instead of being left out, so that the later names keep their
  // index.
  const namesOf = (group: string) =>
    (imageGroups.find((other) => other.name === group)?.imageIds ?? []).map((id) => imageNames.get(id) ?? '');

  // Icons without a name of their own are known by their list and their place in it.
  const places = new Map<string, [list: string, index: number]>();
  const remember = (list: string, ids: readonly string[] = []) => {
    for (const [index, id] of ids.entries()) places.set(id, [list, index]);
  };
  // The word "group" keeps a group apart from a marker of the same name.
  for (const group of iconGroups) remember(`group ${group.name}`, group.iconIds);
  // Markers come after the groups because a later entry replaces an earlier one: an icon in both
  // is known by its marker.
  for (const marker of iconMarkers) remember(marker.name, marker.iconIds);
  let loose = 0;

  return icons.flatMap(({ guid, name }) => {
    // The counter moves only for icons that are in no list and have their identifier as name, so
    // they get 0, 1, 2 in the order of the library. Changing that order changes their pictures. A
    // named icon outside the lists gets 0.
    const [list, index] = places.get(guid) ?? ['', name === guid ? loose++ : 0];
    const drawing = boxed(firstSetIcon(name, list, index, namesOf));
    const path = `icons/${folder(guid)}${name}.png`;
    return [drawn(path, drawing, SIZES.icon), drawn(`thumbnails/${path}`, drawing, SIZES.iconThumbnail)];
  });
}

/**
 * These icons are drawn from their names alone and have no thumbnails. Only the first of the two
 * sets is sorted into folders.
 */
function otherSets(libraries: PictureLibraries): PictureRecipe[] {
  const { iconGroups = [], icons } = libraries.ovglobal_IconsMMLibrary;
  const folder = foldersOf(iconGroups.map((group) => ({ ...group, ids: group.iconIds })));
  return [
    ...icons.map(({ guid, name }) =>
      drawn(`iconsmm/${folder(guid)}${name}.png`, boxed(secondSetIcon(name)), SIZES.icon),
    ),
    ...libraries.ovglobal_IconsFMLibrary.icons.map(({ name }) =>
      drawn(`iconsfm/${name}.png`, boxed(thirdSetIcon(name)), SIZES.icon),
    ),
  ];
}

/** The map's own pictures. The marks are shown at 16 pixels, and larger when the map is near. */
const UI_FILES: Record<string, [sprite: keyof typeof CANVAS_SPRITES, width: number]> = {
  link: ['myInd_link', 64],
  note: ['myInd_note', 64],
  cp: ['myInd_cp', 64],
  slice_altmenu: ['mySprite_altmenu', 176],
  slice_readermenu: ['mySprite_readermenu', 64],
  slice_menu_left: ['mySprite_qmenuleft', 176],
  slice_menu_left2x: ['mySprite_qmenuleft2x', 352],
  slice_menu_right: ['mySprite_qmenuright', 176],
  slice_menu_right2x: ['mySprite_qmenuright2x', 352],
};

const uiPictures = () =>
  Object.entries(UI_FILES).map(([name, [sprite, width]]) =>
    drawn(`ui/${name}.png`, CANVAS_SPRITES[sprite], width),
  );

function backgrounds({ ovglobal_BackgroundImagesLibrary: library }: PictureLibraries): PictureRecipe[] {
  const folder = foldersOf(library.imageGroups.map((group) => ({ ...group, ids: group.imageIds })));
  return library.images.flatMap(({ guid, name, imageType }) => {
    const path = `${folder(guid)}${name}`;
    // The type decides both the ending of the address and the format that background is asked for,
    // so the two stay in step. Thumbnails are PNG in either case.
    const jpeg = imageType === 1;
    const { recipe, full, thumbnail } = background(folder(guid).slice(0, -1), name, jpeg);
    return [
      { path: `backgroundImages/${path}.${jpeg ? 'jpg' : 'png'}`, recipe, make: full },
      { path: `thumbnails/backgroundImages/${path}.png`, recipe: `thumbnail ${recipe}`, make: thumbnail },
    ];
  });
}

/**
 * The address holds the style's guid, not its name. The preview measures 264 by 176, so at a width
 * of 396 it becomes 264 high.
 */
const themes = () =>
  styleLibrary().mapStyles.map((style) =>
    drawn(`ui/themes/${style.guid}.png`, stylePreview(style), SIZES.theme),
  );

/** Fonts that the 3D view makes into letters in space; only this form of them can be read there. */
const FAMILIES = ['noto-sans', 'noto-sans-mono', 'noto-serif'];

const letters = () =>
  FAMILIES.flatMap((family) => {
    const folder = `node_modules/@fontsource/${family}`;
    // The whole text of package.json goes into the recipes, so any change to it, such as a new
    // version, counts as a change of the fonts.
    const version = readFileSync(`${folder}/package.json`, 'utf8');
    const copy = (file: string, name: string) => ({
      path: `fonts/${name}`,
      recipe: `${name} ${version}`,
      make: () => readFileSync(`${folder}/${file}`),
    });
    // Takes the upright fonts in weights 400 and 700. The "$" keeps out files that end in
    // ".woff2".
    const fonts = readdirSync(`${folder}/files`).filter((file) => /-(400|700)-normal\.woff$/.test(file));
    // The licence text travels with the fonts, named after its family.
    return [copy('LICENSE', `${family}.txt`), ...fonts.map((file) => copy(`files/${file}`, file))];
  });

/**
 * Builds the list anew on each call. The folders for skies and letters are read by relative paths,
 * so the working directory has to be the project's root; a missing folder throws here, before a
 * picture is made. Addresses must stay unique across the parts.
 */
export function allPictures(): PictureRecipe[] {
  const libraries = pictureLibraries();
  return [
    ...topicPictures(libraries),
    ...firstSet(libraries),
    ...otherSets(libraries),
    ...backgrounds(libraries),
    ...uiPictures(),
    ...themes(),
    ...skies(),
    ...letters(),
  ];
}
