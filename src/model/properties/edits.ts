/**
 * The one table of edits: for each kind of edit its number, its inverse, the word that tells other people of it, how it
 * shows on the map, and what it is about, where something else depends on that. Numbers up to 1000 are methods, the
 * others change a property.
 */
import { type AnimationName, ItemType, MethodType } from './editEnums.ts';
import { NO_PROPERTY_ID } from './fieldKinds.ts';

/** How an edit is animated when the user makes it, on undo and redo, and when another user makes it. */
interface Shown {
  readonly edited: AnimationName;
  readonly replayed: AnimationName;
  readonly others: AnimationName;
}

const AT_ONCE: Shown = { edited: 'atOnce', replayed: 'atOnce', others: 'atOnce' };
const ownThen = (edited: AnimationName, replayed = edited): Shown => ({ edited, replayed, others: 'atOnce' });
const sameForAll = (showing: AnimationName): Shown => ({ ...ownThen(showing), others: showing });
/** For a new shape at the end of a line. Its label fades too when the user makes the edit. */
const NEW_END: Shown = { ...sameForAll('fadeOutlines'), edited: 'fadeItems' };

/** What an edit changes: the places of topics, their parents, or the views that are recorded with the map. */
type About = 'places' | 'parents' | 'views';

interface Edit<K extends number> {
  readonly kind: K;
  readonly methodType: MethodType;
  readonly inverse: number;
  readonly word: string | undefined;
  readonly shown: Shown;
  readonly about: About | undefined;
}

const method =
  (methodType: MethodType) =>
  <K extends number>(kind: K, inverse: number, word: string, shown = AT_ONCE, about?: About): Edit<K> => ({
    kind,
    methodType,
    inverse,
    word,
    shown,
    about,
  });

const create = method(MethodType.create);
const remove = method(MethodType.delete);
const exchange = method(MethodType.switch);

// A changed property is undone by the same kind of edit, with its old and new values exchanged.
const change = <K extends number>(kind: K, word?: string, shown = AT_ONCE, about?: About): Edit<K> => ({
  kind,
  methodType: MethodType.create,
  inverse: kind,
  word,
  shown,
  about,
});

// Arguments: kind, inverse, word, animation, and what the edit is about. `method_DeleteCreated_MultiTopics` and
// `method_DeleteCreated_CutPaste` have no inverse, so they name themselves.
const METHODS = {
  method_Create_Topic: create(101, 121, 'created', ownThen('appear')),
  method_Create_Relation: create(102, 122, 'created', ownThen('grow', 'appear')),
  method_Create_Boundary: create(103, 123, 'created', ownThen('appear')),
  method_Create_MultiTopics: create(104, 124, 'created', sameForAll('appear')),
  method_DeleteCreated_Topic: remove(121, 101, 'deleted', ownThen('vanish')),
  method_DeleteCreated_Relation: remove(122, 102, 'deleted', ownThen('vanish')),
  method_DeleteCreated_Boundary: remove(123, 103, 'deleted', ownThen('vanish')),
  method_DeleteCreated_MultiTopics: remove(124, 124, 'deleted', ownThen('vanish')),
  method_Delete_Topic: remove(141, 161, 'deleted'),
  method_Delete_Relation: remove(142, 162, 'deleted'),
  method_Delete_Boundary: remove(143, 163, 'deleted'),
  method_Delete_Selected: remove(144, 164, 'deleted', ownThen('vanish')),
  method_Restore_Topic: create(161, 141, 'restored'),
  method_Restore_Relation: create(162, 142, 'restored'),
  method_Restore_Boundary: create(163, 143, 'restored'),
  method_RestoreDeleted_Selected: create(164, 144, 'restored', sameForAll('appear')),
  method_Create_CopyPaste: create(181, 182, 'pasted', sameForAll('appear')),
  method_DeleteCreated_CopyPaste: remove(182, 181, 'deleted', ownThen('vanish')),
  method_Delete_Cut: remove(183, 184, 'cut', ownThen('vanish')),
  method_RestoreDeleted_Cut: create(184, 183, 'restored', sameForAll('appear')),
  method_Create_CutPaste: create(185, 186, 'pasted', sameForAll('appear')),
  method_DeleteCreated_CutPaste: remove(186, 186, 'deleted', ownThen('vanish')),
  method_Switch_Boundary_Parents: exchange(187, 188, 'parent', sameForAll('fadeBoundaries')),
  method_SwitchBack_Boundary_Parents: exchange(188, 187, 'parent', sameForAll('fadeBoundaries')),
  method_Switch_Topic_Parent: exchange(
    191,
    192,
    're-parent',
    ownThen('glide', 'fadeMovedBranches'),
    'parents',
  ),
  method_SwitchBack_Topic_Parent: exchange(
    192,
    191,
    're-parent',
    ownThen('glide', 'fadeMovedBranches'),
    'parents',
  ),
  method_Switch_Topic_Detach: exchange(193, 194, 'detach', sameForAll('fadeMovedTopics')),
  method_SwitchBack_Topic_Reattach: exchange(194, 193, 'reattach', sameForAll('fadeMovedTopics')),
  method_Switch_Topic_Position: exchange(195, 196, 'position', ownThen('glide'), 'places'),
  method_SwitchBack_Topic_Position: exchange(196, 195, 'position', ownThen('glide'), 'places'),
  method_Switch_Selected_Position: exchange(197, 198, 'position', ownThen('glide'), 'places'),
  method_SwitchBack_Selected_Position: exchange(198, 197, 'position', ownThen('glide'), 'places'),
  method_Add_Topic_Icon: create(221, 222, 'icon+', ownThen('exchangeIcons')),
  method_Remove_Topic_Icon: remove(222, 221, 'icon-', ownThen('exchangeIcons')),
  method_Switch_Topic_Icon: exchange(223, 224, 'icon', ownThen('exchangeIcons')),
  method_SwitchBack_Topic_Icon: exchange(224, 223, 'icon', ownThen('exchangeIcons')),
  method_Add_Selected_Icon: create(225, 226, 'icon+', ownThen('exchangeIcons')),
  method_Remove_Selected_Icon: remove(226, 225, 'icon-', ownThen('exchangeIcons')),
  method_Remove_One_Icon: remove(227, 228, 'icon-', ownThen('exchangeIcons')),
  method_AddBackRemoved_One_Icon: create(228, 227, 'icon+', ownThen('exchangeIcons')),
  method_Remove_All_Icons: remove(229, 230, 'icons--', ownThen('exchangeIcons')),
  method_AddBackRemoved_All_Icons: create(230, 229, 'icons++', ownThen('exchangeIcons')),
  method_Clear_TextNode_TextFormating: create(281, 282, 'formats'),
  method_Revise_TextNode_TextFormating: create(282, 281, 'formats'),
  method_Clear_Selected_Formats: create(283, 284, 'formats'),
  method_Revise_Selected_Formats: create(284, 283, 'formats'),
  method_Create_CustomProperty: create(291, 292, 'created'),
  method_DeleteCreated_CustomProperty: remove(292, 291, 'deleted'),
  method_Delete_CustomProperty: remove(293, 294, 'deleted'),
  method_RestoreDeleted_CustomProperty: create(294, 293, 'restored'),
  method_Create_View: create(295, 296, 'view+', AT_ONCE, 'views'),
  method_DeleteCreated_View: remove(296, 295, 'view-', AT_ONCE, 'views'),
  method_Delete_Views: remove(297, 298, 'views-', AT_ONCE, 'views'),
  method_RestoreDeleted_Views: create(298, 297, 'views+', AT_ONCE, 'views'),
} as const;

const PROPERTIES = {
  // Topics, their fonts and notes
  property_Change_Topic_Text: change(1001, 'text'),
  property_Change_Topic_IsCollapsed: change(1002, 'collapse', ownThen('fold')),
  property_Change_Topic_LayoutStructure: change(1003, 'layout'),
  property_Change_Topic_Position: change(1004, 'position', AT_ONCE, 'places'),
  property_Change_Topic_shape: change(1005, 'shape', sameForAll('fadeItems')),
  property_Change_Topic_lineColor: change(1006, 'line color', ownThen('blend')),
  property_Change_Topic_lineWidth: change(1007, 'line width', sameForAll('fadeOutlines')),
  property_Change_Topic_linePattern: change(1008, 'line pattern', sameForAll('fadeOutlines')),
  property_Change_Topic_fillColor: change(1009, 'fill color', ownThen('blend')),
  property_Change_Topic_tieWidth: change(1010, 'tie width', sameForAll('fadeTies')),
  property_Change_TextNode_fontColor: change(1011, 'text color', ownThen('blend')),
  property_Change_Font_font_name: change(1012, 'font', sameForAll('fadeTexts')),
  property_Change_Font_font_size: change(1013, 'font size', sameForAll('fadeTexts')),
  property_Change_Font_font_bold: change(1014, 'bold', sameForAll('fadeTexts')),
  property_Change_Font_font_italic: change(1015, 'italic', sameForAll('fadeTexts')),
  property_Change_Topic_rotation: change(1016, 'rotation'),
  property_Change_Topic_tieShape: change(1017, 'tie shape', sameForAll('fadeTiesBelow')),
  property_Change_Topic_image: change(1018, 'image', ownThen('exchangeImages')),
  property_Change_Topic_note_html: change(1019, 'notes'),
  property_Change_Topic_link: change(1020, 'link'),
  property_Change_Topic_iconPosition: change(1021, 'icon pos'),
  property_Change_Topic_imagePosition: change(1022, 'image pos'),
  property_Change_Topic_imageSize: change(1023, 'image size'),
  property_Change_Topic_Parent: change(1024, 'parent'),
  // Custom properties
  property_Change_CustomProperty_name: change(1901),
  property_Change_CustomProperty_type: change(1902),
  property_Change_CustomProperty_data: change(1903),
  property_Change_CustomProperty_index: change(1904),
  // Boundaries
  property_Change_Boundary_shape: change(2002, 'shape', sameForAll('fadeItems')),
  property_Change_Boundary_lineColor: change(2003, 'line color', ownThen('blend')),
  property_Change_Boundary_lineWidth: change(2004, 'line width', sameForAll('fadeOutlines')),
  property_Change_Boundary_linePattern: change(2005, 'line pattern', sameForAll('fadeOutlines')),
  property_Change_Boundary_fillColor: change(2006, 'fill color', ownThen('blend')),
  // Relationships
  property_Change_Relation_ControlPoint1: change(3001, 'point 1', ownThen('glide')),
  property_Change_Relation_ControlPoint2: change(3002, 'point 2', ownThen('glide')),
  property_Change_Relation_lineColor: change(3003, 'line color', ownThen('blend')),
  property_Change_Relation_lineWidth: change(3004, 'line width', sameForAll('fadeOutlines')),
  property_Change_Relation_linePattern: change(3005, 'line pattern', sameForAll('fadeOutlines')),
  property_Change_Relation_fillColor: change(3006, 'fill color', ownThen('blend')),
  property_Change_Relation_relationshipShape: change(3007, 'shape', sameForAll('fadeItems')),
  property_Change_Relation_ref1PointShape: change(3008, 'ref 1', NEW_END),
  property_Change_Relation_ref2PointShape: change(3009, 'ref 2', NEW_END),
  property_Change_Relation_Text: change(3010, 'text'),
  // Lines and fills of any selected items
  property_Change_Line_lineColor: change(4001, 'line color', ownThen('blend')),
  property_Change_Line_lineWidth: change(4002, 'line width', sameForAll('fadeOutlines')),
  property_Change_Line_linePattern: change(4003, 'line pattern', sameForAll('fadeOutlines')),
  property_Change_Item_fillColor: change(5001, 'fill color', ownThen('blend')),
  // The map
  property_Change_Map_bgColor: change(6001, 'color', ownThen('blend')),
  property_Change_Map_fgImageTransform: change(6002, 'transform', ownThen('fadeForeground')),
  property_Change_Map_fgImageTransparency: change(6003, 'transparency', ownThen('glide')),
  property_Change_Map_bgImageTransparency: change(6004, 'transparency', ownThen('glide')),
  property_Change_Map_bgImagePlacement: change(6005, 'placement', ownThen('fadeBackground')),
  property_Change_Map_mapStyles: change(6006, 'theme', ownThen('fadeMap')),
  property_Change_Map_backgroundImage: change(6010, 'pattern', ownThen('exchangeBackground')),
  property_Change_Map_foregroundImage: change(6011, 'image', sameForAll('exchangeForeground')),
  property_Change_Map_bgIsTransformable: change(6012, 'transformable', ownThen('fadeBackground')),
  property_Change_Map_fgIsTransformable: change(6013, 'transformable', ownThen('fadeForeground')),
  property_Change_Map_hasRainbowStyle: change(6014, 'rainbow'),
} as const;

type Numbers<T extends Record<string, Edit<number>>> = { readonly [N in keyof T]: T[N]['kind'] };

function numbersOf<T extends Record<string, Edit<number>>>(table: T): Numbers<T> {
  const numbers = Object.entries(table).map(([name, edit]) => [name, edit.kind]);
  return Object.fromEntries(numbers) as Numbers<T>; // the entries keep no tie between name and number
}

/** What a structural action does. */
export const MethodId = numbersOf(METHODS);

const properties = numbersOf(PROPERTIES);
/** What a property action changes. */
export const PropertyId = {
  // Only for hosts and other programs, which know these two with a capital. They stand first, since `toEnumString` takes the first.
  property_Change_Topic_Shape: properties.property_Change_Topic_shape,
  property_Change_Boundary_Shape: properties.property_Change_Boundary_shape,
  ...properties,
  some: NO_PROPERTY_ID,
} as const;
/** The kind of a whole edit. Records of other programs may have kinds that are not listed, and keep them. */
export const EditKind = { ...MethodId, ...properties } as const;
export type EditKind = (typeof EditKind)[keyof typeof EditKind] | typeof NO_PROPERTY_ID;

const BY_KIND: ReadonlyMap<number, Edit<number>> = new Map(
  [...Object.values(METHODS), ...Object.values(PROPERTIES)].map((edit) => [edit.kind, edit]),
);

const LAST_METHOD = 1000;

export const isPropertyEdit = (kind: number): boolean => kind > LAST_METHOD;

// Other programs may know the errors of `toMethodId` and `deletionKindOf` by their texts.

/** The method of a structural edit; a changed property has none. */
export function toMethodId(kind: number): number {
  if (isPropertyEdit(kind)) throw new Error('Method is Property');
  return kind;
}

export const methodTypeOf = (kind: number): MethodType => BY_KIND.get(kind)?.methodType ?? MethodType.create;

/** The word shown beside an item that somebody else has just edited. */
export const actionWord = (kind: number): string | undefined => BY_KIND.get(kind)?.word;

const isAbout = (kind: number, ...about: readonly About[]): boolean => {
  const own = BY_KIND.get(kind)?.about;
  return own !== undefined && about.includes(own);
};

/** Whether the edit itself moves topics. In all others, topics only move to make room. */
export const movesTopics = (kind: number): boolean => isAbout(kind, 'places');

/** Whether the user takes branches to other places, or to other parents. Topics that are detached stay where they are. */
export const movesOrReparents = (kind: number): boolean => isAbout(kind, 'places', 'parents');

/** Whether the edit only changes recorded views, so that the map looks the same. */
export const changesOnlySlides = (kind: number): boolean => isAbout(kind, 'views');

export function animationNameOf(kind: number, cause: 'edit' | 'undo' | 'redo' | 'sync'): AnimationName {
  const { edited, replayed, others } = BY_KIND.get(kind)?.shown ?? AT_ONCE;
  if (cause === 'sync') return others;
  return cause === 'edit' ? edited : replayed;
}

/** The kind of the edit that takes back an edit of this kind; serves for whole edits and for their single methods. */
export const invertKind = (kind: number): number => BY_KIND.get(kind)?.inverse ?? kind;

export function invertMethodType(type: MethodType): MethodType {
  if (type === MethodType.create) return MethodType.delete;
  return type === MethodType.delete ? MethodType.create : type;
}

const DELETE_KINDS: Partial<Record<ItemType, EditKind>> = {
  [ItemType.topic]: EditKind.method_Delete_Topic,
  [ItemType.relation]: EditKind.method_Delete_Relation,
  [ItemType.boundary]: EditKind.method_Delete_Boundary,
};

/** The kind of edit that deletes an item of a kind. */
export function deletionKindOf(itemType: ItemType): EditKind {
  const kind = DELETE_KINDS[itemType];
  if (kind === undefined) throw new Error("don't delete map");
  return kind;
}
