// A fake OAuth provider for sign-in and drives, which grants every request immediately.

import { OAuth2Server } from "oauth2-mock-server";

export async function startProvider() {
  const server = new OAuth2Server();
  await server.issuer.keys.generate("RS256");
  await server.start(0, "127.0.0.1");
  const url = `http://127.0.0.1:${server.address().port}`;
  server.issuer.url = url;
  return {
    server,
    /** The account server's settings for this provider. */
    registration: {
      clientId: "veldo",
      clientSecret: "the secret",
      authorizationUrl: `${url}/authorize`,
      tokenUrl: `${url}/token`,
      identityUrl: `${url}/userinfo`,
    },
    keysUrl: `${url}/jwks`,
    stop: () => server.stop(),
  };
}
