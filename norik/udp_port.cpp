#include "norik/udp_port.h"

#include "common/protocol/messages.h"

DeviceTransport udpTransport() {
    return {"UDP", [] {
                using network::loopbackAddress;
                std::vector<DeviceAdapter> ways{
                    adapterWith<UdpPort>(loopbackAddress, network::Address{loopbackAddress, protocol::devicePort})};
                for (const network::Adapter& adapter : network::adapters())
                    if (adapter.up && adapter.broadcast)
                        ways.push_back(adapterWith<UdpPort>(adapter.ip,
                                                            network::Address{adapter.broadcast, protocol::devicePort}));
                return ways;
            }};
}
