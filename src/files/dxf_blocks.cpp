#include "files/dxf_blocks.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace qorin {

namespace {

class Linker {
public:
    explicit Linker(DXFDrawing& drawing) : drawing_(drawing)
    {
        for (DXFBlock& block : drawing.blocks)
            if (!block.isDrawing)
                blocks_.try_emplace(block.name, &block);
    }

    std::vector<DXFBlock*> link()
    {
        // From the end on, where the drawing is: when blocks show each other in a circle, it shows them all.
        for (auto block = drawing_.blocks.rbegin(); block != drawing_.blocks.rend(); ++block)
            if (!states_.contains(&*block))
                linkWithContents(*block);
        findScales();
        return std::move(linked_);
    }

private:
    void findScales()
    {
        // Whatever shows a block comes before it.
        for (auto holder = linked_.rbegin(); holder != linked_.rend(); ++holder) {
            if (!(*holder)->isInserted)
                (*holder)->scale = (*holder)->heightScale = 1;
            for (const DXFInsert& insert : (*holder)->inserts) {
                const Vect3& scales = insert.scales;
                const float scale = std::max(std::abs(scales.x), std::abs(scales.y));
                DXFBlock& shown = *insert.block;
                shown.scale = std::max(shown.scale, (*holder)->scale * scale);
                shown.heightScale = std::max(shown.heightScale, (*holder)->heightScale * std::abs(scales.z));
            }
        }
    }

    void linkWithContents(DXFBlock& top)
    {
        enter(top);
        while (!path_.empty()) {
            Step& step = path_.back();
            if (step.next == step.block->inserts.size())
                leave(*step.block);
            else
                follow(step.block->inserts[step.next++]);
        }
    }

    void enter(DXFBlock& block)
    {
        states_[&block] = Entered;
        path_.push_back({&block});
    }

    void follow(DXFInsert& insert)
    {
        const auto found = blocks_.find(insert.blockName);
        if (found == blocks_.end())
            return;
        const auto state = states_.find(found->second);
        if (state != states_.end() && state->second == Entered)
            return;
        insert.block = found->second;
        if (state == states_.end())
            enter(*insert.block);
    }

    void leave(DXFBlock& block)
    {
        std::erase_if(block.inserts,
                      [](const DXFInsert& insert) { return !insert.block || insert.block->isEmpty(); });
        for (const DXFInsert& insert : block.inserts)
            insert.block->isInserted = true;
        states_[&block] = Linked;
        linked_.push_back(&block);
        path_.pop_back();
    }

    DXFDrawing& drawing_;
    std::unordered_map<std::string_view, DXFBlock*> blocks_; // the first one of each name

    enum State { Entered, Linked };
    std::unordered_map<const DXFBlock*, State> states_;

    struct Step {
        DXFBlock* block;
        std::size_t next = 0; // of the inserts
    };
    std::vector<Step> path_; // from a block to one inside it; files may nest them deeper than calls can go
    std::vector<DXFBlock*> linked_;
};

} // namespace

std::vector<DXFBlock*> linkBlocks(DXFDrawing& drawing) { return Linker(drawing).link(); }

} // namespace qorin
