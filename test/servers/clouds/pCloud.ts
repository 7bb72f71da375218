/*
 * Answers pCloud calls for tests, taking arguments from the query and reporting most failures as a
 * result code in the body. Token, host and parent folder are checked before the operation is
 * chosen. A download takes two steps: getfilelink returns a host and a path, and the client joins
 * them to fetch the bytes.
 */
import { Cloud, parentOf, served, TOKEN } from "./cloud";

const result = (code: number, more = {}) => ({ body: { result: code, ...more } });

/** An account in the European region; the other region's host rejects its token. */
export function startPCloud(): Promise<Cloud> {
  const cloud = new Cloud("");
  cloud.record = { refresh_token: TOKEN, region: "2" };
  return cloud.start(
    (call) => {
      const { access_token, path = "", filename, nopartial } = call.query;
      // The space before the host ends the method, so a longer host name with this ending does not
      // match.
      if (access_token !== TOKEN || !call.route.includes(" eapi.pcloud.com/")) return result(2094);
      if (cloud.declines(call)) return result(5000, { error: "Internal error. Try again later." });
      const item = cloud.find(path);
      // A missing parent is reported first, before an operation can give its own code for a
      // missing item.
      if (!cloud.find(parentOf(path))) return result(2002);
      switch (call.route.replace("eapi.pcloud.com", "")) {
        case "GET /listfolder": {
          const contents = cloud
            .children(item)
            .map(({ name, bytes }) => ({ name, size: bytes?.length, isfolder: !bytes }));
          return item ? result(0, { metadata: { contents } }) : result(2005);
        }
        case "GET /createfolderifnotexists":
          cloud.put(path);
          return result(0);
        case "GET /deletefile":
          return result(cloud.remove(item) ? 0 : 2009);
        case "GET /getfilelink": {
          if (!item) return result(2009);
          // The first segment of the link's path is the host, which the reply has to give
          // separately.
          const [, host, name] = new URL(cloud.signedLink((next) => served(item.bytes, next))).pathname.split(
            "/",
          );
          return result(0, { hosts: [host], path: `/${name}` });
        }
        case "PUT /uploadfile":
          if (!item) return result(2005);
          if (cloud.isFull) return result(2008, { error: "User is over quota." });
          // With nopartial, a body shorter than announced is refused; without it, the part that
          // arrived is stored.
          if (nopartial && call.body.length !== Number(call.headers["content-length"])) return result(2041);
          cloud.put(`${path}/${filename}`, call.body);
          return result(0);
        default:
          return { status: 404 };
      }
    },
    {
      keepsHalves: true,
      faultReplies: { busy: result(4000, { error: "Too many login tries from this IP address." }) },
    },
  );
}
