import type { Settings } from '../../../foundation/settings.ts';
import { createSpeechRequest, type TessalyMetaData } from '../../../importExport/web/records.ts';
import type { GraphReply, GraphService } from '../../../importExport/web/webCloud.ts';
import { NO_ANSWER } from './answers.ts';
import { addressOf, type Reply, type ServiceClient } from './client.ts';

/** Timeout in milliseconds. The map is blocked during the request. */
const TIMEOUT = 30_000;
/** Services refuse longer addresses. */
const MAX_ADDRESS_LENGTH = 8000;

/** Calls the hosting service's own graph service, or an external one behind it, which expects GET requests. */
export function graphService(service: ServiceClient, { spiderOn }: Pick<Settings, 'spiderOn'>): GraphService {
  const post = async (name: 'constructWeb' | 'layoutWeb', request: object) =>
    resultOf(await service.call(name, {}, JSON.stringify(request), TIMEOUT));
  return {
    layout: (request) => post('layoutWeb', request),
    async construct(request) {
      const query = {
        jsonpCallback: 'constructed',
        _ov_meta: JSON.stringify(request._ov_meta),
        request_type: request.request_type,
        request_data: JSON.stringify(request.request_data),
      };
      const fits = !spiderOn && addressOf('constructWebWrapped', query).length <= MAX_ADDRESS_LENGTH;
      if (!fits) return post('constructWeb', request);
      return resultOf(await service.call('constructWebWrapped', query, undefined, TIMEOUT));
    },
  };
}

/** Takes only the graph from the answer. */
const resultOf = (reply: Reply): GraphReply =>
  'record' in reply
    ? { result: reply.record.result }
    : { reason: (reply.kind === 'failed' && reply.reason) || NO_ANSWER };

/** Lets the graph service speak a text. */
export const speech = (meta: TessalyMetaData, text: string): Promise<Response> =>
  fetch('/Spider/SpeechWeb', { method: 'POST', body: JSON.stringify(createSpeechRequest(meta, text)) });
