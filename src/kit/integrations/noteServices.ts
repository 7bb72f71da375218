// The public interfaces of the services to which notes are exported.

export const yuqueApi = "https://www.yuque.com/api/v2";
export const readwiseApi = "https://readwise.io/api/v2";
export const imaApi = "https://ima.qq.com/openapi/note/v1";
