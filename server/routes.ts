import { MAX_MAP_BYTES, MAX_PICTURE_BYTES } from '../src/foundation/browser/sizeLimits.ts';
import { MAX_MESSAGE_BYTES } from '../src/sharing/transport/messages.ts';
import type { Call } from './calls/call.ts';
import { convertStyle, forgetFile, openFile, saveAsFile } from './calls/fileCalls.ts';
import * as list from './calls/listCalls.ts';
import * as maps from './calls/mapCalls.ts';
import * as pictures from './calls/pictureCalls.ts';
import * as publishing from './calls/publishCalls.ts';
import * as speech from './calls/speech.ts';
import * as pages from './pages/pages.ts';
import { beginAgain } from './sharing/beginAgain.ts';
import { exchange } from './sharing/roomCalls.ts';

/**
 * What the promise yields is sent as the response, so an answer need not send the reply itself. To
 * turn a request down it throws a `Refusal`, and the server's error handler sends that status and
 * message, as a page or as JSON depending on the request's accept header. Other errors go through
 * `refusalFor`, too, and end as a 500 unless they carry a status from 400 up or a known disk
 * fault. The result is `unknown`, so the compiler does not check what is sent.
 */
type Answer = (call: Call) => Promise<unknown>;
/** Method, path, the function that answers, and the most bytes of a body if it may be large. */
type Route = readonly ['GET' | 'POST', string, Answer, number?];

/** Bytes grow by a third in Base64. */
const inBase64 = (bytes: number) => Math.ceil((bytes * 4) / 3) + 1024;

/**
 * The `Call` is new for each request, but `suggestions` is created once with the service and works
 * on the same map store as the other answers. The promise is passed on as it is: its result
 * becomes the response, and a failure reaches the error handler.
 */
const suggestions: Answer = (call) => call.service.suggestions.find(call.query('term'));

/** Everything that the service answers, besides the files of the built product. Letter case does not matter. */
export const ROUTES: readonly Route[] = [
  ['GET', '/', pages.redirectToList],
  ['GET', '/UserSpace/Index', pages.list],
  ['GET', '/UserSpace/Thumbnail/*', pages.thumbnail],
  ['GET', '/UserSpace/New', pages.newMap],
  ['GET', '/UserSpace/Open/*', pages.openMap],
  ['POST', '/UserSpace/Name', pages.changeName],
  ['GET', '/UserSpace/Script', pages.listScript],
  ['POST', '/UserSpace/Rename', list.renameMap],
  ['POST', '/UserSpace/Delete', list.deleteMap],
  ['POST', '/UserSpace/EndCopies', list.endCopies],
  ['POST', '/UserSpace/Restore', list.restoreMap],
  ['GET', '/UserSpace/File/*', list.downloadMapFile],
  ['GET', '/Account/*', pages.redirectToList],

  ['GET', '/Editor', pages.editor],
  ['GET', '/Editor/*', pages.editor],
  ['GET', '/Editor/Edit/*', pages.editorOnMap],
  ['GET', '/Editor/Read/*', pages.editorOnMap],
  ['GET', '/Editor/Create/*', pages.editorOnNewMap],
  ['GET', '/Editor/CreateFromTemplate/*', pages.editorOnNewMap],

  ['GET', '/Editor/Load', maps.load],
  ['POST', '/Editor/FirstSave', maps.firstSave, MAX_MAP_BYTES],
  ['GET', '/Editor/MapCreated', maps.mapCreated],
  ['POST', '/Editor/Save', maps.save, MAX_MAP_BYTES],
  ['POST', '/Editor/Exchange', exchange, inBase64(MAX_MESSAGE_BYTES)],
  // The map comes back as it was sent, with what people had written in its room.
  ['POST', '/Editor/BeginAgain', beginAgain, 2 * MAX_MAP_BYTES],
  ['POST', '/Editor/Discard', maps.discard],
  ['POST', '/Editor/KeepPicture', maps.keepPicture],
  ['POST', '/Editor/Restore', maps.restore],
  ['POST', '/UserSpace/ForceOpen', maps.forceOpen],
  ['POST', '/Editor/IAmAlive', maps.keepAlive],
  ['GET', '/Editor/GetTemplate', maps.getTemplate],

  ['POST', '/Editor/SaveAsAnonymous', saveAsFile, MAX_MAP_BYTES],
  ['POST', '/Editor/OpenAsAnonymous', openFile, inBase64(MAX_MAP_BYTES)],
  ['POST', '/Editor/DiscardAnonymous', forgetFile],
  ['POST', '/Editor/ConvertStyle', convertStyle],

  ['POST', '/Editor/UploadImage', pictures.uploadFile, MAX_PICTURE_BYTES],
  ['GET', '/Editor/UploadError', pictures.uploadError],
  ['GET', '/Editor/UploadErrorFormat', pictures.uploadError],
  ['POST', '/Editor/UploadImageWithUrl', pictures.uploadFromAddress],
  ['POST', '/Editor/UploadImageWithData', pictures.uploadData, inBase64(MAX_PICTURE_BYTES)],
  ['GET', '/Editor/DownloadImage', pictures.download],
  ['POST', '/Editor/LackingPictures', pictures.findLacking],

  ['POST', '/Editor/SocialSharePrepare', publishing.preparePublishing],
  ['POST', '/Editor/SocialShareUpload', publishing.publish, inBase64(publishing.MAX_COPY_BYTES)],
  ['GET', '/Shared/*', publishing.publishedPage],
  ['POST', '/Shared/*', publishing.publishChanged, publishing.MAX_COPY_BYTES],
  ['GET', '/Shared/Picture/*', publishing.publishedPicture],

  ['GET', '/Editor/SearchSuggestions', suggestions],
  ['GET', '/Editor/Speech', speech.canSpeak],
  ['POST', '/Editor/Speech', speech.speak, speech.MAX_SPEECH_BYTES],
  // Templates of exported pages. Their names also stand in the settings that hosts give (`glassenUrl` and two more).
  ...['GlassenBig', 'TessalyFreeBig', 'TessalySocialBig'].flatMap((name): Route[] => [
    ['GET', `/Editor/${name}`, pages.viewer(name)],
    ['GET', `/Editor/${name}.html`, pages.viewer(name)],
  ]),
];
